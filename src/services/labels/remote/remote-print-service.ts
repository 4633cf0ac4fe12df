import { S } from '../../../l10n/localization-service';
import { integer, text } from '../../../models/read-json';
import { debugLog } from '../../../utils/debug-logger';
import { errorText } from '../../../utils/error-text';
import { type JsonObject, objectOf } from '../../../utils/json';
import { tell } from '../../shell/notices';
import { labelsOf } from './remote-labels';
import { receiptOf } from './remote-receipt';

export type RemotePrintType = 'label' | 'receipt';

/** What the server, or an order that it pushed, has this till print. */
export interface RemotePrintTask {
  id: string;
  type: RemotePrintType;
  data: JsonObject;
  templateId: string | null;
  copies: number;
  source: string | null;
  eventType: string;
}

/** Prints, and answers what is still to be printed; null where nothing is, also because no such printer is in use. */
export type PrintJob = () => Promise<PrintJob | null>;

const pause = 200;

/** Jobs from outside, printed one at a time. What fails is told, and can be printed then. */
export class RemotePrintService {
  private readonly queue: { id: string; print: PrintJob }[] = [];
  private missing: { id: string; print: PrintJob }[] = [];
  private isPrinting = false;

  handlePrintEvent(payload: JsonObject, eventType: string): void {
    const task = readTask(payload, eventType);
    console.log(`[远程打印] ${eventType} ${task.type} ${task.id}`);
    this.add(task.id, jobOf(task));
  }

  private add(id: string, print: PrintJob): void {
    this.queue.push({ id, print });
    void this.processQueue();
  }

  private async processQueue(): Promise<void> {
    if (this.isPrinting) return;
    this.isPrinting = true;
    for (let job = this.queue.shift(); job; job = this.queue.shift()) {
      const { id, print } = job;
      const rest = await print().catch((error: unknown) => {
        debugLog(`❌ [远程打印] ${id}: ${errorText(error)}`);
        return print;
      });
      if (rest) this.missing.push({ id, print: rest });
      await new Promise((resolve) => setTimeout(resolve, pause));
    }
    this.isPrinting = false;
    if (this.missing.length) this.tellMissing();
  }

  /** Nobody stands at the printer when an order comes in by itself. */
  private tellMissing(): void {
    const printMissing = (): void => {
      for (const { id, print } of this.missing.splice(0)) this.add(id, print);
    };
    tell(S('printing.remote_missing', { count: this.missing.length }), { kind: 'error', topic: 'remote-print', action: { text: S('printing.print_missing'), run: printMissing } });
  }
}

function readTask(payload: JsonObject, eventType: string): RemotePrintTask {
  const { type, template_id, copies, created_at: _, ...rest } = payload;
  const data = objectOf(payload.data) ?? rest;
  return {
    id: text(payload.id) ?? String(Date.now()),
    type: type === 'receipt' ? 'receipt' : 'label',
    data,
    templateId: text(template_id),
    copies: integer(copies) ?? 1,
    source: text(payload.source) ?? text(data.source),
    eventType,
  };
}

const jobOf = (task: RemotePrintTask): PrintJob => (task.type === 'receipt' ? receiptOf(task) : labelsOf(task));
