import { database } from '../../../database/database-helper';
import { S } from '../../../l10n/localization-service';
import { integer, text } from '../../../models/read-json';
import { debugLog } from '../../../utils/debug-logger';
import { errorText } from '../../../utils/error-text';
import { type JsonObject, objectOf } from '../../../utils/json';
import { pause } from '../../../utils/pause';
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

interface Waiting {
  id: string;
  print: PrintJob;
  /** Whose customer waits for it. */
  merchant: string | null;
}

const isOurs = ({ merchant }: Waiting): boolean => merchant === database().currentMerchantIdStr;

const betweenJobs = 200;
const topic = 'remote-print';

/** Jobs from outside, printed one at a time. What fails is told, and can be printed then. */
export class RemotePrintService {
  private queue: Waiting[] = [];
  private missing: Waiting[] = [];
  private isPrinting = false;

  handlePrintEvent(payload: JsonObject, eventType: string): void {
    // A message may come without anything to print.
    if (!Object.keys(payload).length) return;
    const task = readTask(payload, eventType);
    console.log(`[远程打印] ${eventType} ${task.type} ${task.id}`);
    this.queue.push({ id: task.id, print: jobOf(task), merchant: database().currentMerchantIdStr });
    void this.processQueue();
  }

  /** After a login. What was ordered from another merchant is not to come out here: it waits for them. */
  keepToMerchant(): void {
    this.missing.push(...this.queue.filter((job) => !isOurs(job)));
    this.queue = this.queue.filter(isOurs);
    if (this.missing.some(isOurs)) this.tellMissing();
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
      if (rest) this.missing.push({ ...job, print: rest });
      await pause(betweenJobs);
    }
    this.isPrinting = false;
    if (this.missing.some(isOurs)) this.tellMissing();
  }

  /** Nobody stands at the printer when an order comes in by itself. */
  private tellMissing(): void {
    const printMissing = (): void => {
      this.queue.push(...this.missing.filter(isOurs));
      this.missing = this.missing.filter((job) => !isOurs(job));
      void this.processQueue();
    };
    tell(S('printing.remote_missing', { count: this.missing.filter(isOurs).length }), { kind: 'error', topic, action: { text: S('printing.print_missing'), run: printMissing } });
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
