export interface LogMessage {
  message: string;
  level: 'warning' | 'error';
  time: Date;
}

type Sink = (entry: LogMessage) => void;

/** What was said before the file log was there to hear it; bounded, should it never come. */
const waiting: LogMessage[] = [];
let sink: Sink | undefined;

/**
 * The diagnostic line of the whole program. Only messages that mark themselves as a warning ("⚠️") or an
 * error ("❌") are kept: they go to the console and to the file log.
 */
export function debugLog(message: string, { isError = false } = {}): void {
  const error = isError || message.includes('❌');
  if (!error && !message.includes('⚠️')) return;
  console.log(message);
  const entry: LogMessage = { message, level: error ? 'error' : 'warning', time: new Date() };
  if (sink) sink(entry);
  else if (waiting.length < 1000) waiting.push(entry);
}

/** Gives the lines a place; those that waited for one arrive first. */
export function setLogSink(next: Sink | undefined): void {
  sink = next;
  if (next) waiting.splice(0).forEach(next);
}
