/*
 * Builds the icons for the maintenance panel by handing SVG shapes to the shared `icon` helper.
 * The coordinates all lie between 3 and 21, so a new icon drawn in that range will match the
 * others in size; several shapes need a fragment around them.
 */
import { icon } from '../shell/icons';

export const MemoryIcon = icon(<><rect x="6" y="6" width="12" height="12" rx="1.5" /><path d="M10 10h4v4h-4zM9.5 6V3M14.5 6V3M9.5 21v-3M14.5 21v-3M6 9.5H3M6 14.5H3M21 9.5h-3M21 14.5h-3" /></>);
export const HealthIcon = icon(<path d="M12 3 4.5 6v5.5c0 4.5 3 7.8 7.5 9.5 4.5-1.7 7.5-5 7.5-9.5V6ZM12 8.5v7M8.5 12h7" />);
export const StorageIcon = icon(<><rect x="3.5" y="4" width="17" height="7" rx="1.5" /><rect x="3.5" y="13" width="17" height="7" rx="1.5" /><path d="M7 7.5v.1M7 16.5v.1M11 7.5h6M11 16.5h6" /></>);
export const SpeedIcon = icon(<path d="M5 18.5a9 9 0 1 1 14 0M12 14l4-5M12 14v.1" />);
export const FileIcon = icon(<path d="M6 3.5h8l4.5 4.5v12.5H6ZM14 3.5V8h4.5M9 12.5h6.5M9 16.5h6.5" />);
export const CheckListIcon = icon(<path d="M4 5.5h16v13H4ZM7 10h3.5M7 14h3.5M13 12l2 2 3-4" />);
