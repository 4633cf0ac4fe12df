/*
 * Builds icon components from SVG shapes, drawn around the common centre 12,12 so that they line
 * up when shown at the same size.
 */
import { icon } from '../shell/icons';

export const SettingsIcon = icon(<><circle cx="12" cy="12" r="3" /><path d="M12 3v3M12 18v3M3 12h3M18 12h3M5.6 5.6l2.2 2.2M16.2 16.2l2.2 2.2M18.4 5.6l-2.2 2.2M7.8 16.2l-2.2 2.2" /></>);
export const AppsIcon = icon(<path d="M4 4h5v5H4zM15 4h5v5h-5zM4 15h5v5H4zM15 15h5v5h-5z" />);
export const PauseIcon = icon(<path d="M9 5v14M15 5v14" />);
export const SmileIcon = icon(<path d="M12 21a9 9 0 1 0 0-18 9 9 0 0 0 0 18ZM8.5 14.5c1.8 2.2 5.2 2.2 7 0M9 9.5v.1M15 9.5v.1" />);
