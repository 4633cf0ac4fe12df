/*
 * Starts the recognition engine with a working camera and a worker that answers everything with an
 * error, and counts how often the model is loaded.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { startTill } from '../../../test/till';
import { registerShared } from '../../utils/registry';
import { CameraManager } from '../cameras/camera-manager';
import { LocalAiRecognitionService } from './local-ai-recognition-service';

afterEach(() => void vi.unstubAllGlobals());

test('a model that cannot be read is not read again for each load of the pan, only with the next start', async () => {
  await startTill();
  registerShared(CameraManager, { open: async () => ({ picture: async () => null, close: () => undefined }) } as unknown as CameraManager);
  const asked: string[] = [];
  const Stub = class extends EventTarget {
    postMessage([name]: [string], [port]: [MessagePort]): void {
      asked.push(name);
      // An error that is spoken, not silence: only this marks the engine as broken.
      port.postMessage({ error: 'no model' });
    }
    terminate(): void {}
  };
  vi.stubGlobal('Worker', Stub);
  const engine = new LocalAiRecognitionService();
  expect([await engine.begin(), await engine.begin()]).toEqual([false, false]);
  expect(engine.statusMessage).not.toBe('');
  expect(asked).toEqual(['load']);
  // Ending clears that mark, so the next start loads once more.
  await engine.end();
  await engine.begin();
  expect(asked).toEqual(['load', 'load']);
});
