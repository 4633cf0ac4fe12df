import { generate } from 'lean-qr';
import { useMemo } from 'react';
import styles from './qr-code.module.css';

/** Modules of white that scanners need around a code. */
const margin = 4;

interface QrCodeProps {
  text: string;
  /** What it leads to, for who cannot see it. */
  label: string;
}

/** A QR code that fills the width it is given: `<QrCode text={link} label={S('…')} />`. Nothing where the text is too long for one. */
export function QrCode({ text, label }: QrCodeProps) {
  const drawing = useMemo(() => draw(text), [text]);
  if (!drawing) return null;
  const { size, path } = drawing;
  return (
    <svg className={styles.code} role="img" aria-label={label} viewBox={`${-margin} ${-margin} ${size + 2 * margin} ${size + 2 * margin}`} shapeRendering="crispEdges">
      <path d={path} />
    </svg>
  );
}

function draw(text: string): { size: number; path: string } | null {
  try {
    const code = generate(text);
    let path = '';
    for (let y = 0; y < code.size; y++) {
      for (let x = 0; x < code.size; x++) if (code.get(x, y)) path += `M${x} ${y}h1v1h-1z`;
    }
    return { size: code.size, path };
  } catch {
    return null;
  }
}
