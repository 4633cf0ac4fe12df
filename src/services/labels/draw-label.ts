import type { LabelTemplateModel } from '../../models/label-template-model';
import { platform } from '../../platform';
import { debugLog } from '../../utils/debug-logger';
import type { LabelFields } from './label-data';
import { type LabelMark, labelMarks, toDots, type Turn } from './label-marks';
import { type Drawing, paintMarks, type Pictures } from './paint-marks';
import type { Dots } from './printer-languages';

/** Draws marks on a page, a dot for each unit of the surface, in place of what was there. */
export async function drawMarks(surface: CanvasRenderingContext2D, marks: readonly LabelMark[]): Promise<void> {
  const pictures = await picturesOf(marks);
  surface.clearRect(0, 0, surface.canvas.width, surface.canvas.height);
  paintMarks(surface, marks, pictures);
}

interface KnownPicture {
  /** Another file at the same path has another one. */
  version: string;
  picture: ImageBitmap;
}

const known = new Map<string, KnownPicture>();

async function picturesOf(marks: readonly LabelMark[]): Promise<Pictures> {
  const paths = new Set(marks.flatMap((mark) => (mark.kind === 'picture' ? mark.path : [])));
  const found = new Map<string, ImageBitmap>();
  for (const path of paths) {
    const picture = await loadPicture(path);
    if (picture) found.set(path, picture);
  }
  return found;
}

/** A label without its logo is still a label. */
async function loadPicture(path: string): Promise<ImageBitmap | null> {
  try {
    const status = await platform.files.status(path);
    if (!status) throw new Error('no such file');
    const version = `${status.modifiedAt} ${status.size}`;
    const before = known.get(path);
    if (before?.version === version) return before.picture;
    const picture = await createImageBitmap(new Blob([(await platform.files.readBytes(path)) as Uint8Array<ArrayBuffer>]));
    known.set(path, { version, picture });
    return picture;
  } catch (error) {
    debugLog(`❌ 标签图片无法读取: ${path}, ${String(error)}`);
    return null;
  }
}

/** How a label lies on the paper. */
export interface Placing {
  turn: Turn;
  /** Dots to the right and down. */
  right?: number;
  down?: number;
  /** Whether the picture grows with them; else what leaves the label is lost. */
  grows?: boolean;
}

const [fewest, most] = [8, 4096];
const grown = (dots: number, by: number): number => (by ? Math.min(most, Math.max(fewest, dots + by)) : dots);

/** A label as the printer burns it. */
export async function drawLabel(layout: LabelTemplateModel, fields: LabelFields, { turn, right = 0, down = 0, grows = false }: Placing): Promise<Dots> {
  const [across, long] = [toDots(layout.width), toDots(layout.height)];
  const [wide, high] = turn % 180 ? [long, across] : [across, long];
  const marks = labelMarks(layout, fields);
  return paint({ marks, pictures: await picturesOf(marks), width: grows ? grown(wide, right) : wide, height: grows ? grown(high, down) : high, turn, right, down, wide, high });
}

let painter: Worker | undefined;

/** Milliseconds after which a painter has gone without a word. */
const patience = 10_000;

/** Beside the page's own work: a cashier goes on while a whole shelf gets its tags. */
function paint(drawing: Drawing): Promise<Dots> {
  const worker = (painter ??= new Worker(new URL('./paint-worker.ts', import.meta.url), { type: 'module' }));
  const { port1: answer, port2 } = new MessageChannel();
  const waiting = new AbortController();
  let timer: ReturnType<typeof setTimeout>;
  return new Promise<Dots>((resolve, reject) => {
    const replace = (reason: string): void => {
      worker.terminate();
      if (painter === worker) painter = undefined;
      reject(new Error(reason));
    };
    timer = setTimeout(() => replace('no answer'), patience);
    answer.onmessage = ({ data }: MessageEvent<Dots | string>) => (typeof data === 'string' ? reject(new Error(data)) : resolve(data));
    worker.addEventListener('error', ({ message }) => replace(message || 'no worker'), { signal: waiting.signal });
    worker.postMessage(drawing, [port2]);
  }).finally(() => {
    clearTimeout(timer);
    waiting.abort();
    answer.close();
  });
}
