/*
 * Line drawings for the skin and touch mode buttons in the header, each made into a component by
 * the shared icon helper.
 */
import { icon } from '../../widgets/shell/icons';

export const MoonIcon = icon(<path d="M20 14.5A8.5 8.5 0 0 1 9.5 4a8.5 8.5 0 1 0 10.5 10.5Z" />);
export const SunIcon = icon(<><circle cx="12" cy="12" r="4" /><path d="M12 2.5v2.5M12 19v2.5M2.5 12H5M19 12h2.5M5.3 5.3l1.8 1.8M16.9 16.9l1.8 1.8M18.7 5.3l-1.8 1.8M7.1 16.9l-1.8 1.8" /></>);
export const HandIcon = icon(<path d="M9 11.5V5a1.5 1.5 0 0 1 3 0v5l5.2 1.1A2.3 2.3 0 0 1 19 13.4V16a5 5 0 0 1-5 5h-1.5a5 5 0 0 1-3.9-1.9L5 14.6a1.5 1.5 0 0 1 2.3-1.9Z" />);
