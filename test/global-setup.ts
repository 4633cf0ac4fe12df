/*
 * Has the assets built once, before any test file runs.
 */
import { buildAssets } from '../host/build-assets';
import { programFolder } from './program-folder';

export const setup = (): Promise<void> => buildAssets(programFolder);
