import { Packr } from 'msgpackr/pack';
import type { PlatformEvents } from '.';

/** The page's half of the conversation: what the host calls. */
export interface PageFunctions {
  event<Name extends keyof PlatformEvents>(name: Name, event: PlatformEvents[Name]): void;
}

/** The host's half: one function, for every method of every capability. */
export interface HostFunctions {
  /** Answers once the host has taken this page for its own. */
  hello(): Promise<void>;
  call(capability: string, method: string, args: unknown[]): Promise<unknown>;
}

const packr = new Packr({ useRecords: false, encodeUndefinedAsNil: true, int64AsType: 'number' });

export const pack = (message: unknown): Uint8Array => packr.pack(message);

/** An error travels as its name, message and code. */
export function unpack(data: Uint8Array): unknown {
  const message = packr.unpack(data) as { e?: unknown };
  if (message.e && typeof message.e === 'object') {
    const { name, message: text, code } = message.e as { name?: string; message?: string; code?: string };
    message.e = Object.assign(new Error(text ?? ''), { name: name ?? 'Error', code });
  }
  return message;
}

export function packable(message: unknown): unknown {
  const { e: error } = message as { e?: unknown };
  if (!(error instanceof Error)) return message;
  const { name, message: text, code } = error as Error & { code?: string };
  return { ...(message as object), e: { name, message: text, code: code ?? '' } };
}
