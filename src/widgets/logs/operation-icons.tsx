/*
 * Gathers the icons for logged operations: some are passed on from the shell's set, one of them
 * under another name, and the rest are drawn here. The shared icon function turns each drawing
 * into a component. The shapes keep within a square of 24 units, and a drawing of several shapes
 * is wrapped in a fragment because icon is given a single element.
 */
import { icon } from '../shell/icons';

export { EditIcon, StarIcon, TuneIcon, UndoIcon, UserPlusIcon as AddUserIcon, WalletIcon } from '../shell/icons';

export const EditNoteIcon = icon(<path d="M4 6h12M4 10.5h9M4 15h5M12 20l.8-3.2 5.6-5.6a1.7 1.7 0 0 1 2.4 2.4L15.2 19.2Z" />);
export const PercentIcon = icon(<><circle cx="7.5" cy="7.5" r="2.5" /><circle cx="16.5" cy="16.5" r="2.5" /><path d="M18.5 5.5l-13 13" /></>);
export const MinusCircleIcon = icon(<><circle cx="12" cy="12" r="9" /><path d="M8 12h8" /></>);
/**
 * The last path is a small cross above the basket, which tells this cart from a plain one.
 */
export const EmptyCartIcon = icon(<><path d="M2.5 4.5H5l2.4 11h10l2-7" /><circle cx="9" cy="19.3" r="1.2" /><circle cx="16" cy="19.3" r="1.2" /><path d="m11 5.5 4.5 4.5M15.5 5.5 11 10" /></>);
export const PauseCircleIcon = icon(<><circle cx="12" cy="12" r="9" /><path d="M9.8 8.8v6.4M14.2 8.8v6.4" /></>);
export const PlayCircleIcon = icon(<><circle cx="12" cy="12" r="9" /><path d="M10 8.5v7l5.5-3.5Z" /></>);
export const DrawerIcon = icon(<><rect x="3" y="13" width="18" height="7" rx="1" /><path d="M6 13V4.5h12V13M10 16.5h4M9.5 8h5" /></>);
/**
 * Both door arrows point right; what differs is the side of the frame. Here it stands on the right
 * and the arrow runs into it, in the next icon it stands on the left and the arrow runs out.
 */
export const LoginIcon = icon(<path d="M14 4h5v16h-5M4 12h10.5M11 8l4 4-4 4" />);
export const LogoutIcon = icon(<path d="M10 4H5v16h5M9.5 12H20M16.5 8l4 4-4 4" />);
export const AddBoxIcon = icon(<><rect x="4" y="4" width="16" height="16" rx="2" /><path d="M12 8.5v7M8.5 12h7" /></>);
export const RemoveUserIcon = icon(<><circle cx="9.5" cy="8" r="4" /><path d="M2.5 20.5a7 7 0 0 1 14 0M16 11h6" /></>);
export const StarCircleIcon = icon(<><circle cx="12" cy="12" r="9" /><path d="m12 7.5 1.4 2.9 3.1.4-2.3 2.2.6 3.1-2.8-1.5-2.8 1.5.6-3.1-2.3-2.2 3.1-.4Z" /></>);
