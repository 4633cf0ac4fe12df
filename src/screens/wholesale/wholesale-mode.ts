import { platform } from '../../platform';
import { type Layer, navigator } from '../../widgets/shell/layers/navigator';

const route = '/wholesale';
/** Whether the next start opens it again. */
const flag = 'last_mode_wholesale';

const page = (): Layer | undefined => navigator().layers.find(({ name }) => name === route);

export const isWholesaleOpen = (): boolean => page() !== undefined;

/** Above the main frame, whose pages stay as they are. */
export function openWholesale(): void {
  if (!isWholesaleOpen()) void navigator().push(route);
}

/** What was open when the till stopped, or is chosen at the login. */
export const reopenWholesale = (): void => void (platform.preferences.getBool(flag) && openWholesale());

export const keepWholesale = (): Promise<void> => platform.preferences.setBool(flag, true);

/** Another till was chosen. */
export const leaveWholesale = (): void => page()?.close();
