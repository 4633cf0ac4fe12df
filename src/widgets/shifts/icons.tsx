/*
 * Draws the till and exit icons as SVG paths through the shell's helper.
 */
import { icon } from '../shell/icons';

export const TillIcon = icon(<><path d="M6 9V3.5h9V9M4 13l1.5-4h13L20 13v7.5H4Z" /><path d="M4 13h16M8 16.7h.1M12 16.7h.1M16 16.7h.1" /></>);
export const ExitIcon = icon(<path d="M14 4H5v16h9M10 12h10.5M17 8.5l3.5 3.5-3.5 3.5" />, { points: true });
