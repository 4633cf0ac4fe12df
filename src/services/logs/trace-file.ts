import { platform } from '../../platform';
import { localTimeText } from '../../utils/local-time';

/** With the time to the millisecond: [09:05:07.042] 事务提交完成 */
export const traceLine = (message: string): string => `[${localTimeText().slice(11)}] ${message}`;

/** A new file begins with the mark by which programs that open it with a double click know its text as UTF-8. Answers its path. */
export async function beginTrace(path: string): Promise<string> {
  if (!(await platform.files.status(path))) await platform.files.appendText(path, '\uFEFF');
  return path;
}

export const appendTrace = async (path: string, text: string): Promise<void> => platform.files.appendText(await beginTrace(path), text);
