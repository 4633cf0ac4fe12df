/*
 * Draws a row of buttons that call straight into the LabelEditor; the toolbar keeps no state of
 * its own. It reads the scale and the selection inside an observer, so observable changes to them
 * redraw it. The buttons for turning, layering and removing appear while an element is selected,
 * whereas adding, zooming and saving are there throughout.
 */
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';
import type { LabelElementType } from '../../models/label-template-model';
import { IconButton } from '../kit/icon-button';
import { TouchButton } from '../kit/touch-button';
import { CheckIcon, PictureIcon, TrashIcon } from '../shell/icons';
import { BarcodeIcon, BoxedIcon, DownIcon, LineIcon, QrCodeIcon, TextIcon, TurnIcon, UpIcon, ZoomInIcon, ZoomOutIcon } from './icons';
import type { LabelEditor } from './label-editor';
import styles from './editor-toolbar.module.css';

/**
 * The order here is the order of the buttons, and each type goes to editor.add unchanged.
 */
const elements: readonly { type: LabelElementType; label: TextKey; Icon: typeof TextIcon }[] = [
  { type: 'text', label: 'label_editor.text', Icon: TextIcon },
  { type: 'barcode', label: 'label_editor.barcode', Icon: BarcodeIcon },
  { type: 'qrcode', label: 'label_editor.qrcode', Icon: QrCodeIcon },
  { type: 'image', label: 'label_editor.image', Icon: PictureIcon },
  { type: 'line', label: 'label_editor.line', Icon: LineIcon },
  { type: 'rectangle', label: 'label_editor.rectangle', Icon: BoxedIcon },
];

/** Puts elements on the label and arranges the one that is selected. */
export const EditorToolbar = observer(function EditorToolbar({ editor }: { editor: LabelEditor }) {
  // The zoom figure is the scale times 25 with the fraction cut off: a scale of 4 reads 100%, one
  // of 3.3 reads 82%. rotate, remove and save are handed over bare, so they must work without
  // being called on the editor.
  return (
    <div className={styles.bar}>
      {elements.map(({ type, label, Icon }) => (
        <Tool key={type} label={label} icon={<Icon size={22} />} onClick={() => editor.add(type)} />
      ))}
      <hr />
      <Tool label="label_editor.zoom_out" icon={<ZoomOutIcon size={22} />} onClick={() => editor.zoom(-1)} />
      <span className={styles.scale}>{Math.trunc(editor.scale * 25)}%</span>
      <Tool label="label_editor.zoom_in" icon={<ZoomInIcon size={22} />} onClick={() => editor.zoom(1)} />
      <span className={styles.gap} />
      {editor.selected && (
        <>
          <Tool label="label_editor.rotate" icon={<TurnIcon size={22} />} onClick={editor.rotate} />
          <Tool label="label_editor.move_up" icon={<UpIcon size={22} />} onClick={() => editor.moveLayer(1)} />
          <Tool label="label_editor.move_down" icon={<DownIcon size={22} />} onClick={() => editor.moveLayer(-1)} />
          <Tool label="label_editor.delete" icon={<TrashIcon size={22} />} isDanger onClick={editor.remove} />
          <hr />
        </>
      )}
      <TouchButton size="small" kind="go" icon={<CheckIcon size={20} />} onClick={editor.save}>
        {S('label_editor.save')}
      </TouchButton>
    </div>
  );
});

/**
 * The text serves as both tooltip and spoken name, as the button shows just an icon. A missing or
 * false isDanger becomes undefined, which leaves data-danger off; React would write false out as
 * text, and a selector for the bare attribute would still match.
 */
const Tool = ({ label, icon, isDanger, onClick }: { label: TextKey; icon: ReactNode; isDanger?: boolean; onClick: () => void }) => (
  <IconButton className={styles.tool} title={S(label).trim()} aria-label={S(label).trim()} data-danger={isDanger || undefined} onClick={onClick}>
    {icon}
  </IconButton>
);
