/*
 * Defines four icons by handing SVG path data to the shared `icon` factory, which turns each into
 * a component such as the barcode dialog's `<CloudIcon size={28} />`.
 */
import { icon } from '../shell/icons';

export const PackageIcon = icon(<path d="M4 7.5 12 3.5l8 4v9l-8 4-8-4ZM4 7.5l8 4 8-4M12 11.5v9M8 5.5l8 4" />);
export const CloudIcon = icon(<path d="M7 18.5a4.5 4.5 0 0 1-.6-9A6 6 0 0 1 18 10.3a4.1 4.1 0 0 1-.8 8.2Z" />);
export const LinkIcon = icon(<path d="M10 14a4 4 0 0 0 5.7 0l3.6-3.6a4 4 0 0 0-5.7-5.7L12 6.3M14 10a4 4 0 0 0-5.7 0L4.7 13.6a4 4 0 0 0 5.7 5.7L12 17.7" />);
export const UnlinkIcon = icon(<path d="m15 15.5 4.3-4.3a4 4 0 0 0-5.7-5.7L12 7.1M9 8.5l-4.3 4.3a4 4 0 0 0 5.7 5.7L12 16.9M4 4l16 16" />);
