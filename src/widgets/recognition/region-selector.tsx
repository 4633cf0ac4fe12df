import { type CSSProperties, type PointerEvent, useRef, useState } from 'react';
import { S } from '../../l10n/localization-service';
import type { Region } from '../../services/recognition/pan-region';
import { area, dragRegion, type Grip, gripAt, reach, type Size, toArea, toDots } from './region-drag';
import styles from './region-selector.module.css';

interface RoiSelectorProps {
  /** The address of what the camera sees. */
  previewImage: string;
  /** In the dots of the camera, as is what is told. */
  region: Region;
  camera: Size;
  /** Once at the end of each drag. */
  onRoiChanged: (region: Region) => void;
}

/**
 * What is fixed when the pointer goes down, in units of `area`. A `grip` of null means the pointer
 * met nothing that can be dragged, and `move` then does nothing.
 */
interface Drag {
  grip: Grip | null;
  from: { x: number; y: number };
  region: Region;
}

/**
 * Percentages keep the frame in step with the picture at whatever size it is shown. `around`
 * widens it on all four sides: x 100 and width 200 with 10 around become 90 and 220 before the
 * division.
 */
const placeOf = ({ x, y, width, height }: Region, around = 0): CSSProperties => ({
  left: `${((x - around) / area.width) * 100}%`,
  top: `${((y - around) / area.height) * 100}%`,
  width: `${((width + 2 * around) / area.width) * 100}%`,
  height: `${((height + 2 * around) / area.height) * 100}%`,
});

/**
 * These are only drawn. The element that takes the pointer is the wider one laid out after the
 * frame, and `gripAt` decides from the point which side is held.
 */
const handles = ['nw', 'n', 'ne', 'w', 'e', 'sw', 's', 'se'];

/** Marks the part of the camera's picture in which goods are recognised: it is moved, and drawn larger and smaller at its corners and sides. */
export function RoiSelector({ previewImage, region, camera, onRoiChanged }: RoiSelectorProps) {
  const place = useRef<HTMLDivElement>(null);
  // A ref, since the handlers need the latest drag at once and nothing drawn depends on it.
  const drag = useRef<Drag | null>(null);
  const [dragged, show] = useState<Region | null>(null);
  const shown = dragged ?? toArea(region, camera);
  const dots = toDots(shown, camera);

  // Measured anew for each event, so a resized or scrolled page does no harm. In a picture 400
  // pixels wide, a pointer 100 pixels from its left edge is at a quarter of `area.width`.
  const pointOf = ({ clientX, clientY }: PointerEvent): { x: number; y: number } => {
    const { left, top, width, height } = place.current!.getBoundingClientRect();
    return { x: ((clientX - left) / width) * area.width, y: ((clientY - top) / height) * area.height };
  };
  const take = (event: PointerEvent): void => {
    // Moves and the release keep arriving here even when the pointer leaves the element.
    event.currentTarget.setPointerCapture(event.pointerId);
    const from = pointOf(event);
    drag.current = { grip: gripAt(shown, from), from, region: shown };
  };
  const move = (event: PointerEvent): void => {
    if (!drag.current?.grip) return;
    const { grip, from, region } = drag.current;
    const { x, y } = pointOf(event);
    // The shift is counted from the start and applied to the region of the start, so that steps do
    // not add up their errors.
    show(dragRegion(region, grip, { x: x - from.x, y: y - from.y }));
  };
  const leave = (): void => {
    if (!drag.current) return;
    drag.current = null;
    // A tap draws nothing.
    if (dragged) onRoiChanged(dots);
    // From here on the owner's `region` is drawn again, so the new one stays visible only if the
    // owner passes it back.
    show(null);
  };
  return (
    <div ref={place} className={styles.area} dir="ltr">
      <img src={previewImage} alt="" draggable={false} />
      <div className={styles.region} style={placeOf(shown)}>
        {handles.map((side) => (
          <i key={side} data-side={side} />
        ))}
        <b>
          {S('settings.ai_roi_config')}
          <br />
          {dots.width} x {dots.height}
        </b>
      </div>
      <div className={styles.reach} style={placeOf(shown, reach.region)} onPointerDown={take} onPointerMove={move} onPointerUp={leave} onPointerCancel={leave} />
    </div>
  );
}
