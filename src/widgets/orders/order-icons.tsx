/*
 * Turns SVG path data into the icon components of the order widgets, through the shared `icon`
 * helper. The coordinates lie between 3 and 21 in both directions, so a new drawing should keep to
 * that range to match in size.
 */
import { icon } from '../shell/icons';

export const BagIcon = icon(<path d="M5 8h14l1 12.5H4ZM8.5 8a3.5 3.5 0 0 1 7 0M8.5 11.5v.1M15.5 11.5v.1" />);
export const GiftIcon = icon(<path d="M4.5 12v8.5h15V12M3.5 8h17v4h-17ZM12 8v12.5M12 8C9 8 7 7 7 5.3 7 3.5 9.5 3 12 8ZM12 8c3 0 5-1 5-2.7C17 3.5 14.5 3 12 8Z" />);
export const TicketIcon = icon(<path d="M3.5 7h17v3.5a1.5 1.5 0 0 0 0 3V17h-17v-3.5a1.5 1.5 0 0 0 0-3ZM9 7v10" />);
export const PriceTagIcon = icon(<path d="M3.5 12.5V4h8.5L20.5 12.5l-8 8ZM7.5 8v.1" />);
export const TrendIcon = icon(<path d="m3.5 6.5 6 6 3.5-3.5 7.5 7.5M20.5 11v5.5H15" />);
export const LayersIcon = icon(<path d="m12 3.5 8.5 4.5-8.5 4.5L3.5 8ZM4 12l8 4.5 8-4.5M4 16l8 4.5 8-4.5" />);
export const VideoIcon = icon(<path d="M3.5 6.5h12v11h-12ZM15.5 10.5l5-3v9l-5-3" />);
