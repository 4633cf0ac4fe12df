import { saveSettings, setting } from '../shell/stored-settings';
import type { Region } from './pan-region';

/** The part of the picture that shows the pan, as the settings have it; of no width where none was drawn. */
export const storedRegion = (): Region => ({ x: setting('ai_camera_x'), y: setting('ai_camera_y'), width: setting('ai_camera_width'), height: setting('ai_camera_height') });

export const saveRegion = ({ x, y, width, height }: Region): Promise<void> => saveSettings({ ai_camera_x: x, ai_camera_y: y, ai_camera_width: width, ai_camera_height: height });
