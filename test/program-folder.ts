/*
 * Gives the folder above this one, wherever the tests start.
 */
import { join } from 'node:path';

export const programFolder = join(import.meta.dirname, '..');
