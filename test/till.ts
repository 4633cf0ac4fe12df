import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { onTestFinished } from 'vitest';
import { Machine } from '../host/machine';
import { installPlatform } from '../src/platform';
import { handOverParts } from '../src/services/hand-over-parts';
import { clearShared } from '../src/utils/registry';
import { programFolder } from './program-folder';

export interface TillOptions {
  /** A folder that an earlier till left, to start on its data. */
  data?: string;
  /** The merchant back-end; nobody answers at the one that stands here otherwise. */
  server?: string;
}

export interface StartedTill {
  machine: Machine;
  data: string;
  /** The codes with which the program was ended. */
  exits: number[];
}

/** A real machine on a temporary folder, for one test: a true SQLite file, true files, no page. */
export async function startTill({ data = temporaryFolder(), server = 'http://127.0.0.1:9' }: TillOptions = {}): Promise<StartedTill> {
  const exits: number[] = [];
  const machine = new Machine({ data, program: programFolder, server }, (code) => exits.push(code));
  await installPlatform(machine);
  handOverParts();
  onTestFinished(async () => {
    clearShared();
    await machine.release();
  });
  return { machine, data, exits };
}

export function temporaryFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'till-'));
  onTestFinished(() => rmSync(folder, { recursive: true, force: true, maxRetries: 3 }));
  return folder;
}
