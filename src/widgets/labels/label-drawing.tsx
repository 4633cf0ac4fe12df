import { useEffect, useRef } from 'react';
import type { LabelTemplateModel } from '../../models/label-template-model';
import { drawMarks } from '../../services/labels/draw-label';
import type { LabelFields } from '../../services/labels/label-data';
import { labelMarks, toDots } from '../../services/labels/label-marks';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';
import styles from './label-drawing.module.css';

interface LabelDrawingProps {
  layout: LabelTemplateModel;
  fields: LabelFields;
}

/** What a label printer makes of a label, dot by dot; it fills its place, and what lies below shines through. */
export function LabelDrawing(label: LabelDrawingProps) {
  const paper = useRef<HTMLCanvasElement>(null);
  const next = useRef<LabelDrawingProps | null>(null);
  const isDrawing = useRef(false);
  useEffect(() => {
    next.current = label;
    if (isDrawing.current) return;
    // One at a time: an element that is pulled about is seen on its way, however long a drawing takes.
    const drawAll = async (): Promise<void> => {
      isDrawing.current = true;
      while (next.current && paper.current) {
        const { layout, fields } = next.current;
        next.current = null;
        await draw(paper.current, layout, fields).catch((error: unknown) => debugLog(`❌ 标签预览失败: ${errorText(error)}`));
      }
      isDrawing.current = false;
    };
    void drawAll();
  });
  return <canvas ref={paper} width={toDots(label.layout.width)} height={toDots(label.layout.height)} className={styles.dots} data-pictures={label.layout.elements.some(({ type }) => type === 'image') || undefined} />;
}

const draw = async (paper: HTMLCanvasElement, layout: LabelTemplateModel, fields: LabelFields): Promise<void> => drawMarks(paper.getContext('2d')!, labelMarks(layout, fields));
