import { randomUUID } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import { basename } from 'node:path';
import type { MultipartPart } from '../src/platform/http';
import type { FilesHost } from './files';

export interface HttpBody {
  length: number;
  headers: Record<string, string>;
  /** From the beginning each time: a redirect can ask for the body once more. */
  chunks: () => AsyncIterable<Uint8Array>;
}

const chunkSize = 64 * 1024;

export function plainBody(content: string | Uint8Array): HttpBody {
  const bytes = Buffer.from(content);
  return { length: bytes.length, headers: { 'content-length': String(bytes.length) }, chunks: () => slices(bytes) };
}

/** A form with files. Those of the disk are read while they are sent. */
export async function multipartBody(parts: readonly MultipartPart[], files: FilesHost): Promise<HttpBody> {
  const boundary = `till-${randomUUID()}`;
  const contents = await Promise.all(parts.map((part) => content(part, files)));
  const pieces = parts.flatMap((part, index) => [plainBody(heading(part, boundary)), contents[index]!, plainBody('\r\n')]);
  pieces.push(plainBody(`--${boundary}--\r\n`));
  const length = pieces.reduce((sum, piece) => sum + piece.length, 0);
  return {
    length,
    headers: { 'content-length': String(length), 'content-type': `multipart/form-data; boundary=${boundary}` },
    async *chunks() {
      for (const piece of pieces) yield* piece.chunks();
    },
  };
}

async function content({ text, bytes, file }: MultipartPart, files: FilesHost): Promise<Pick<HttpBody, 'length' | 'chunks'>> {
  if (file === undefined) return plainBody(bytes ?? text ?? '');
  const path = files.resolve(file);
  const { size } = await stat(path);
  // A log can grow while it is sent: what was announced is sent, and no more.
  return { length: size, chunks: () => (size ? createReadStream(path, { end: size - 1 }) : slices(Buffer.alloc(0))) };
}

function heading({ name, file, bytes, fileName, contentType }: MultipartPart, boundary: string): string {
  const isFile = file !== undefined || bytes !== undefined;
  const shownName = fileName ?? (file === undefined ? name : basename(file));
  const lines = [
    `--${boundary}`,
    `Content-Disposition: form-data; name="${quotable(name)}"${isFile ? `; filename="${quotable(shownName)}"` : ''}`,
    ...(isFile || contentType ? [`Content-Type: ${contentType ?? 'application/octet-stream'}`] : []),
  ];
  return `${lines.join('\r\n')}\r\n\r\n`;
}

/** As browsers write names, so that none can end its line or its quotes. */
const quotable = (name: string): string => name.replaceAll('\r', '%0D').replaceAll('\n', '%0A').replaceAll('"', '%22');

async function* slices(bytes: Buffer): AsyncGenerator<Uint8Array> {
  for (let start = 0; start < bytes.length; start += chunkSize) yield bytes.subarray(start, start + chunkSize);
}
