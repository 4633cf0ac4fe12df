/*
 * Line drawings for the touch till, each given to icon() as bare SVG shapes.
 */
import { icon } from '../../widgets/shell/icons';

export const AddPersonIcon = icon(<path d="M10 12a4 4 0 1 0 0-8 4 4 0 0 0 0 8ZM3 20c0-3.5 3-5.5 7-5.5M18 13v7M14.5 16.5h7" />);
export const MinusIcon = icon(<path d="M5 12h14" />);
export const TemporaryIcon = icon(<><rect x="4" y="4" width="16" height="16" rx="2" /><path d="M12 8.5v7M8.5 12h7" /></>);
export const DrawerIcon = icon(<path d="M6 4h12v7H6zM3 11h18v9H3zM9.5 15.5h5" />);
/**
 * The strokes are 0.1 long, so their great width makes them dots.
 */
export const MoreIcon = icon(<path d="M5 12v.1M12 12v.1M19 12v.1" strokeWidth={3.5} />);
