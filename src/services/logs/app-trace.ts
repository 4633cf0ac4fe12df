import { platform } from '../../platform';
import { localTimeText } from '../../utils/local-time';
import { LineWriter } from './line-writer';
import { logFolder } from './log-service';

const path = `${logFolder}/app_trace.log`;
const maxSize = 512 * 1024;

/** The breadcrumbs of the till: the screens that a user moved through, and a few marked steps. */
export class AppTrace {
  /** The screen that navigation reached last. */
  route = '-';
  private started: Promise<void> | null = null;
  private readonly lines = new LineWriter(async (text) => {
    await this.started;
    await platform.files.appendText(path, text, true).catch(() => undefined);
  });

  /** Begins a new file when the old one has grown too large. */
  init(): void {
    this.started ??= emptyLargeFile().catch(() => undefined);
  }

  mark(text: string): void {
    if (this.started) void this.lines.write(`[${localTimeText()}] route=${this.route} | ${text}`);
  }
}

async function emptyLargeFile(): Promise<void> {
  const status = await platform.files.status(path);
  if (status && status.size > maxSize) await platform.files.writeText(path, '');
}
