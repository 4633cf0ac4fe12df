/*
 * Turns drawings into icon components through the shared icon function; all of them keep within a
 * field of 24 by 24 units.
 */
import { icon } from '../../widgets/shell/icons';

export const OneIcon = icon(<path d="M4 4h16v16H4ZM10 9l2.5-1.5v9" />);
export const ThreeIcon = icon(<path d="M4 4h16v16H4ZM9.5 7.5h5l-3 3.5a2.75 2.75 0 1 1-2.2 4.5" />);
export const DiscountTagIcon = icon(<path d="M3.5 12.5V4h8.5L20.5 12.5l-8 8ZM7.5 8v.1M10.5 14.5l4-4M10.2 11v.1M14.5 14v.1" />);
export const WarehouseIcon = icon(<path d="M3.5 20.5V9L12 4l8.5 5v11.5M7.5 20.5V12h9v8.5M7.5 16.2h9" />);
/**
 * A fragment, because icon takes one node and this drawing has two shapes.
 */
export const CoinIcon = icon(<><circle cx="12" cy="12" r="9" /><path d="m9 7.5 3 4 3-4M12 11.5v5.5M9.5 13.5h5" /></>);
export const MegaphoneIcon = icon(<path d="M4 9.5v5h3.5l10 4.5V5l-10 4.5ZM8.5 15l1.5 5.5M20.5 10.5v3" />);
