import { useEffect, useRef } from 'react';
import type { LabelTemplateModel } from '../../models/label-template-model';
import { drawMarks } from '../../services/labels/draw-label';
import type { LabelFields } from '../../services/labels/label-data';
import { labelMarks, toDots } from '../../services/labels/label-marks';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';

interface LabelDrawingProps {
  layout: LabelTemplateModel;
  fields: LabelFields;
}

/** What a label printer makes of a label, dot by dot; it fills its place, and what lies below shines through. */
export function LabelDrawing({ layout, fields }: LabelDrawingProps) {
  const paper = useRef<HTMLCanvasElement>(null);
  const newest = useRef(0);
  const [width, height] = [toDots(layout.width), toDots(layout.height)];
  useEffect(() => {
    const number = ++newest.current;
    const draw = async (): Promise<void> => {
      const drawing = new OffscreenCanvas(width, height);
      await drawMarks(drawing.getContext('2d')!, labelMarks(layout, fields));
      if (number !== newest.current || !paper.current) return;
      const surface = paper.current.getContext('2d')!;
      surface.clearRect(0, 0, width, height);
      surface.drawImage(drawing, 0, 0);
    };
    draw().catch((error: unknown) => debugLog(`❌ 标签预览失败: ${errorText(error)}`));
  });
  return <canvas ref={paper} width={width} height={height} style={{ position: 'absolute', inset: 0, width: '100%', height: '100%' }} />;
}
