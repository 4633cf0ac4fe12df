/*
 * Line drawings for the label widgets, each made by handing SVG shapes to the shared icon
 * function, which gives back a component.
 */
import { icon } from '../shell/icons';

export const TextIcon = icon(<path d="M5 7V5h14v2M12 5v14M9 19h6" />);
export const BarcodeIcon = icon(<path d="M4 5.5v13M7.5 5.5v13M10.5 5.5v13M14.5 5.5v13M17 5.5v13M20 5.5v13" />);
/**
 * Three corner squares and some loose modules; a stroke such as v.1 is a mere 0.1 long and serves
 * as a dot.
 */
export const QrCodeIcon = icon(<path d="M4 4h6v6H4zM14 4h6v6h-6zM4 14h6v6H4zM14 14h2.5v2.5H14zM20 14v.1M17.5 17.5H20V20M14 20v.1" />);
export const LineIcon = icon(<path d="M4 12h16" />);
export const BoxedIcon = icon(<rect x="4.5" y="6" width="15" height="12" rx="1" />);
export const ZoomOutIcon = icon(<><circle cx="10.5" cy="10.5" r="6.5" /><path d="m15.5 15.5 5 5M7.8 10.5h5.4" /></>);
/**
 * The same glass and handle as ZoomOutIcon, with an upright stroke through the middle at 10.5 that
 * makes the minus a plus.
 */
export const ZoomInIcon = icon(<><circle cx="10.5" cy="10.5" r="6.5" /><path d="m15.5 15.5 5 5M7.8 10.5h5.4M10.5 7.8v5.4" /></>);
export const TurnIcon = icon(<path d="M19.5 12a7.5 7.5 0 1 1-2.2-5.3L19.5 9M19.5 4v5h-5" />);
export const UpIcon = icon(<path d="M12 20V4.5M6 10.5l6-6 6 6" />);
export const DownIcon = icon(<path d="M12 4v15.5M6 13.5l6 6 6-6" />);
export const LeftIcon = icon(<path d="M20 12H4.5M10.5 6l-6 6 6 6" />);
export const RightIcon = icon(<path d="M4 12h15.5M13.5 6l6 6-6 6" />);
export const TagIcon = icon(<><path d="M3.5 12V4.5H11l9.5 9.5-7 7Z" /><path d="M7.5 8.5h.1" /></>);
export const CartIcon = icon(<><path d="M3 4.5h2.5l2.5 11h10l2-8H6.3" /><path d="M9 19.5v.1M17 19.5v.1" /></>);
export const MinusIcon = icon(<path d="M5 12h14" />);
