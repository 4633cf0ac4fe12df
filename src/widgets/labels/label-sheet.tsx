/*
 * Draws the label in hand at the editor's scale and lets pointers select, move and stretch what is
 * on it. LabelDrawing paints the content; over it lies one frame per element, and above those the
 * handles of the selected one. useHold turns the pointer's way from pixels into millimetres and
 * passes it to the editor, whose edit replaces the template, and so the sheet is drawn anew.
 */
import { observer } from 'mobx-react-lite';
import { type CSSProperties, type PointerEvent, useEffect, useRef, useState } from 'react';
import type { LabelElementConfig, SavedLabelTemplate } from '../../models/saved-label-template';
import { platform } from '../../platform';
import { fileUrl } from '../../platform/files';
import { layoutOf } from '../../services/labels/label-marks';
import { PictureIcon } from '../shell/icons';
import type { Corner, Travel } from './edit-element';
import type { LabelEditor } from './label-editor';
import { LabelDrawing } from './label-drawing';
import styles from './label-sheet.module.css';
import { sampleFields, withPlaceholders } from './sample-label';

interface LabelSheetProps {
  editor: LabelEditor;
  template: SavedLabelTemplate;
}

const corners: readonly Corner[] = ['tl', 'tr', 'bl', 'br'];

/** The label as it prints, with the names of its fields in their places. What is touched is selected, pulled and moved. */
export const LabelSheet = observer(function LabelSheet({ editor, template }: LabelSheetProps) {
  const { scale, selected } = editor;
  const { width, height, elements, backgroundImage } = template;
  // Pressing beside the elements clears the selection; a press on a frame or handle doesn't get
  // this far, as useHold stops it. At a scale of 8, a label 40 mm wide takes 320 pixels.
  return (
    <div className={styles.place} dir="ltr" onPointerDown={() => editor.select(null)}>
      <div className={styles.sheet} style={{ width: width * scale, height: height * scale, backgroundSize: `${5 * scale}px ${5 * scale}px` }}>
        {backgroundImage && <Background key={backgroundImage} path={backgroundImage} />}
        <LabelDrawing layout={layoutOf(withPlaceholders(template))} fields={sampleFields(template)} />
        {elements.map((element) => (
          <ElementFrame key={element.id} editor={editor} element={element} isSelected={element === selected} />
        ))}
        {selected && !selected.isLocked && <Handles key={selected.id} editor={editor} element={selected} />}
      </div>
    </div>
  );
});

/** The paper of tags that are bought printed; without it they are white. */
function Background({ path }: { path: string }) {
  const [address, setAddress] = useState('');
  useEffect(() => {
    const load = async (): Promise<string> => URL.createObjectURL(new Blob([(await platform.assets.bytes(path.replace(/^assets\//, ''))) as BlobPart]));
    // A failed load counts as no picture, so neither use of loaded below has to deal with an
    // error.
    const loaded = load().catch(() => '');
    void loaded.then(setAddress);
    // Waits for the load even when the component has gone, so that an address made late is
    // released too.
    return () => void loaded.then((address) => URL.revokeObjectURL(address));
  }, [path]);
  return address && <img className={styles.background} src={address} alt="" />;
}

interface FrameProps {
  editor: LabelEditor;
  element: LabelElementConfig;
}

const placeOf = ({ x, y, width, height, rotation }: LabelElementConfig, scale: number): CSSProperties => ({
  left: x * scale,
  top: y * scale,
  width: width * scale,
  height: height * scale,
  transform: rotation ? `rotate(${rotation}deg)` : undefined,
});

const ElementFrame = observer(function ElementFrame({ editor, element, isSelected }: FrameProps & { isSelected: boolean }) {
  // Locked elements can be selected here as well; it is the editor that refuses to move them.
  const hold = useHold(element, editor);
  return (
    <div className={styles.element} data-element={element.id} aria-selected={isSelected} style={placeOf(element, editor.scale)} {...hold(null)}>
      {element.type === 'image' && <MissingPicture key={element.imagePath} path={element.imagePath} />}
    </div>
  );
});

/** Over all elements: another one may lie on a corner of this. */
const Handles = observer(function Handles({ editor, element }: FrameProps) {
  const hold = useHold(element, editor);
  return (
    <div className={styles.handles} style={placeOf(element, editor.scale)}>
      {corners.map((corner) => (
        <i key={corner} data-corner={corner} {...hold(corner)} />
      ))}
    </div>
  );
});

/** Stands where a picture would, as long as there is none. */
function MissingPicture({ path }: { path: string | null }) {
  // Looks at path once, on mounting, which is why ElementFrame gives a key: a new path starts this
  // afresh.
  const [isMissing, setMissing] = useState(!path);
  return isMissing ? <PictureIcon size={28} /> : <img hidden src={fileUrl(path!)} alt="" onError={() => setMissing(true)} />;
}

/** Pixels that a finger travels before it means more than a tap. */
const tapTravel = 4;

interface Hold {
  /**
   * As it was at the press. Edits make new objects while this one stays the starting point, so
   * travel isn't added twice.
   */
  element: LabelElementConfig;
  corner: Corner | null;
  /**
   * In pixels of the window, unlike the travel given to the editor.
   */
  start: Travel;
  isMoving: boolean;
}

/** What a finger does that takes hold of an element, or of one of its corners. */
function useHold(element: LabelElementConfig, editor: LabelEditor) {
  const hold = useRef<Hold | null>(null);
  const move = ({ clientX, clientY }: PointerEvent): void => {
    const { current } = hold;
    if (!current) return;
    const [x, y] = [clientX - current.start.x, clientY - current.start.y];
    // Once past the limit it stays a move, even if the finger comes back. 3 and 2 pixels make 3.6,
    // still a tap; 3 and 3 make 4.2.
    current.isMoving ||= Math.hypot(x, y) > tapTravel;
    if (!current.isMoving) return;
    // 16 pixels at a scale of 8 are 2 mm.
    const travel = { x: x / editor.scale, y: y / editor.scale };
    if (current.corner) editor.pull(current.element, current.corner, travel);
    else editor.move(current.element, travel);
  };
  const release = (): void => {
    hold.current = null;
  };
  return (corner: Corner | null) => ({
    onPointerDown: (event: PointerEvent) => {
      event.stopPropagation();
      // Moves keep arriving here when the finger leaves the frame.
      event.currentTarget.setPointerCapture(event.pointerId);
      // Has to come before the first move, since the editor changes the selected element and takes
      // the held one just as the starting point.
      editor.select(element);
      hold.current = { element, corner, start: { x: event.clientX, y: event.clientY }, isMoving: false };
    },
    onPointerMove: (event: PointerEvent) => {
      event.stopPropagation();
      move(event);
    },
    onPointerUp: release,
    onPointerCancel: release,
  });
}
