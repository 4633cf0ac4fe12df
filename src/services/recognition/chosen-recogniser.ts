import { shared } from '../../utils/registry';
import { setting } from '../shell/stored-settings';
import type { Recogniser } from './recogniser';

/** The engine that the settings name; its code is fetched when it is first asked for. `Placement` begins and ends it. */
export async function chosenRecogniser(provider = setting('ai_recognition_provider')): Promise<Recogniser> {
  if (provider === 'local') return shared((await import('./local-ai-recognition-service')).LocalAiRecognitionService);
  return shared((await import('./tamsu-ai-service')).TamsuAiService);
}
