import dayjs from 'dayjs';
import { platform } from '../../platform';
import { folders } from '../../platform/files';
import { type LogMessage, setLogSink } from '../../utils/debug-logger';
import { LineWriter } from './line-writer';

/** Which day file an entry goes to. */
export type LogType = 'system' | 'error';

interface LogEntry extends LogMessage {
  type: LogType;
  stackTrace?: string;
}

export const logFolder = `${folders.documents}/logs`;
const maxFileSize = 10 * 1024 * 1024;
const retentionDays = 30;

/** Keeps the warnings and errors of the till in day files on the machine, for whoever supports the shop. */
export class LogService {
  /** By the name of the day file. */
  private readonly writers = new Map<string, LineWriter>();

  /** From here on every `debugLog` reaches the files, those before it included. */
  async initialize(): Promise<void> {
    setLogSink((message) => void this.writeToFile({ ...message, type: 'system' }));
    await this.cleanOldLogs();
  }

  warning(message: string): Promise<void> {
    console.log(`⚠️ [SYSTEM] ${message}`);
    return this.writeToFile({ level: 'warning', type: 'system', message, time: new Date() });
  }

  error(message: string, { exception, type = 'error' }: { exception?: unknown; type?: LogType } = {}): Promise<void> {
    const stackTrace = exception === undefined ? undefined : textOf(exception);
    console.log(`❌ [${type.toUpperCase()}] ${message}${stackTrace === undefined ? '' : `\n   Stack: ${stackTrace}`}`);
    return this.writeToFile({ level: 'error', type, message, stackTrace, time: new Date() });
  }

  dispose(): void {
    setLogSink(undefined);
  }

  private writeToFile(entry: LogEntry): Promise<void> {
    const name = `${entry.type}_${dayjs(entry.time).format('YYYY-MM-DD')}`;
    const writer = this.writers.get(name) ?? new LineWriter(appendingTo(name));
    this.writers.set(name, writer);
    return writer.write(lineOf(entry));
  }

  private async cleanOldLogs(): Promise<void> {
    try {
      const oldest = dayjs().subtract(retentionDays, 'day').valueOf();
      for (const { name, isFile, modifiedAt } of await platform.files.list(logFolder)) {
        if (!isFile || modifiedAt >= oldest) continue;
        await platform.files.remove(`${logFolder}/${name}`);
        console.log(`🗑️ 删除过期日志: ${name}`);
      }
    } catch (error) {
      console.log(`❌ 清理日志失败: ${String(error)}`);
    }
  }
}

/** A file that has grown too large is left as it is, and the day goes on in another one. */
function appendingTo(name: string): (text: string) => Promise<void> {
  let path = `${logFolder}/${name}.log`;
  return async (text) => {
    try {
      const size = (await platform.files.status(path))?.size ?? 0;
      if (size > maxFileSize) path = `${logFolder}/${name}_${Date.now()}.log`;
      await platform.files.appendText(path, text);
    } catch (error) {
      console.log(`❌ 写入日志文件失败: ${String(error)}`);
    }
  };
}

function lineOf({ time, level, type, message, stackTrace }: LogEntry): string {
  const line = `[${dayjs(time).format('YYYY-MM-DD HH:mm:ss')}] [${level.toUpperCase()}] [${type.toUpperCase()}] ${message}`;
  return stackTrace === undefined ? line : `${line}\nStack Trace:\n${stackTrace}`;
}

const textOf = (exception: unknown): string => (exception instanceof Error && exception.stack) || String(exception);
