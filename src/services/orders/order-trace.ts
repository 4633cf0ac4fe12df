import { localDateText } from '../../utils/local-time';
import { logFolder } from '../logs/log-service';
import { appendTrace, traceLine } from '../logs/trace-file';

const keptAtMost = 2000;
/** Milliseconds after the last line of a burst, which then goes to the disk in one piece. */
const rest = 100;

/** The steps of the order service, in a day file of their own. A line never waits for the disk, and never fails. */
export class OrderTrace {
  private lines: string[] = [];
  private timer: ReturnType<typeof setTimeout> | undefined;
  private writing: Promise<void> | null = null;
  /** A run goes on in the file that it began with. */
  private path: string | null = null;

  add(message: string): void {
    this.lines.push(`${traceLine(message)}\n`);
    if (this.lines.length > keptAtMost) this.lines.shift();
    clearTimeout(this.timer);
    this.timer = setTimeout(() => void this.flush(), rest);
  }

  /** Resolves once everything that was said so far has been written, or given up. */
  flush(): Promise<void> {
    this.writing ??= this.write().finally(() => (this.writing = null));
    return this.writing;
  }

  dispose(): void {
    clearTimeout(this.timer);
  }

  private async write(): Promise<void> {
    while (this.lines.length) {
      const text = this.lines.splice(0).join('');
      this.path ??= `${logFolder}/order_service_${localDateText()}.log`;
      await appendTrace(this.path, text).catch((error: unknown) => console.log(`写入日志失败: ${String(error)}`));
    }
  }
}
