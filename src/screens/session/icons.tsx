/*
 * Draws the session screens' icons as SVG outlines and hands each drawing to `icon`, which turns
 * it into a component. Coordinates stay between 0 and 24, so a new drawing has to keep to that
 * square to match the others in size.
 */
import { icon } from '../../widgets/shell/icons';

/**
 * A drawing of more than one element goes in as a fragment, a single path as it is.
 */
export const PhoneIcon = icon(<><rect x="6.5" y="2.5" width="11" height="19" rx="2.5" /><path d="M10.5 18.5h3" /></>);
export const EyeOffIcon = icon(<path d="M9.5 5.9A8.6 8.6 0 0 1 12 5.5c6 0 9.5 6.5 9.5 6.5a17 17 0 0 1-2.7 3.4M6 7.6A16.5 16.5 0 0 0 2.5 12s3.5 6.5 9.5 6.5a8.7 8.7 0 0 0 4.2-1.1M9.9 9.9a3 3 0 0 0 4.2 4.2M3.5 3.5l17 17" />);
export const BackspaceIcon = icon(<path d="M8.5 5.5H20.5v13H8.5L2.5 12ZM11.5 9.5l5 5M16.5 9.5l-5 5" />);
export const HeadsetIcon = icon(<path d="M4 14.5V12a8 8 0 0 1 16 0v2.5M4 13.5h3v5.5H5.5A1.5 1.5 0 0 1 4 17.5ZM20 13.5h-3v5.5h1.5a1.5 1.5 0 0 0 1.5-1.5ZM18.5 19c0 1.7-1.8 2.5-4.5 2.5" />);
export const TouchIcon = icon(<path d="M9 12.5V5a1.5 1.5 0 0 1 3 0v5.5l5 1.2a2 2 0 0 1 1.5 2.2L17.8 19a2.5 2.5 0 0 1-2.5 2H11a3 3 0 0 1-2.3-1L5 15.5a1.5 1.5 0 0 1 2.2-2Z" />);
/**
 * The steps of `h.1` are strokes a tenth of a unit long: each leaves one dot.
 */
export const KeyboardIcon = icon(<><rect x="2.5" y="6" width="19" height="12" rx="2" /><path d="M6 10h.1M9 10h.1M12 10h.1M15 10h.1M18 10h.1M7.5 14h9" /></>);
export const LabelIcon = icon(<><path d="M3.5 12V4.5H11l9.5 9.5-7 7Z" /><path d="M7.5 8.5h.1" /></>);
export const RestaurantIcon = icon(<path d="M6 3v5a2.5 2.5 0 0 0 5 0V3M8.5 3v18M17.5 21v-7H15V7c0-2.5 1-4 2.5-4Z" />);
export const KitchenIcon = icon(<path d="M4 10.5h16V17a3 3 0 0 1-3 3H7a3 3 0 0 1-3-3ZM2 13h2M20 13h2M8 7c0-1.5 1-1.5 1-3M12 7c0-1.5 1-1.5 1-3M16 7c0-1.5 1-1.5 1-3" />);
