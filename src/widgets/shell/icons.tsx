/*
 * Makes the line icons of the program from one factory. `icon` takes the inside of a drawing and
 * returns a component that wraps it in an `svg` with a common grid, stroke and size rule. The
 * drawings are created once, when the module loads, and shared by all uses, so they hold shapes
 * only; colour comes from the surrounding text and size from the caller.
 */
import type { ReactNode } from 'react';

export interface IconProps {
  /** In pixels; the size of the text around it when absent. */
  size?: number;
}

/** One that points somewhere turns round where lines run from right to left. */
export const icon = (drawing: ReactNode, { points = false } = {}) =>
  function Icon({ size }: IconProps) {
    // Coordinates run from 0 to 24 whatever the size, and strokes are 2 wide on that grid. `points
    // || undefined` leaves the attribute out, where false would be written as text and still match
    // a selector for its presence. `flex: 'none'` stops a narrow row from squeezing the icon. It
    // is hidden from screen readers, so a button with nothing but an icon needs a label of its
    // own.
    return (
      <svg width={size ?? '1em'} height={size ?? '1em'} viewBox="0 0 24 24" fill="none" stroke="currentColor" strokeWidth={2} strokeLinecap="round" strokeLinejoin="round" data-points={points || undefined} aria-hidden style={{ flex: 'none' }}>
        {drawing}
      </svg>
    );
  };

/**
 * The line of length 0.1 is how dots are drawn here: the round caps of the stroke make it a spot.
 * The same trick returns in many drawings below.
 */
export const InfoIcon = icon(<><circle cx="12" cy="12" r="9" /><path d="M12 11v5M12 7.6v.1" /></>);
export const CheckIcon = icon(<path d="m5 12.5 4.5 4.5L19 7.5" />);
export const CheckCircleIcon = icon(<><circle cx="12" cy="12" r="9" /><path d="m8 12.4 2.8 2.8L16 9.6" /></>);
export const WarningIcon = icon(<><path d="M12 3.5 2.5 20h19Z" /><path d="M12 10v4.5M12 17.2v.1" /></>);
/**
 * The sign of `InfoIcon` upside down: the stem is above and the dot below.
 */
export const ErrorIcon = icon(<><circle cx="12" cy="12" r="9" /><path d="M12 7v6M12 16.4v.1" /></>);
export const CloseIcon = icon(<path d="M6 6l12 12M18 6 6 18" />);
export const MinimizeIcon = icon(<path d="M6 17h12" />);
/**
 * The one drawing here marked as pointing, since back lies on the other side where lines run from
 * right to left.
 */
export const BackIcon = icon(<path d="M20 12H4.5M11 5l-7 7 7 7" />, { points: true });
/**
 * The arc goes most of the way round, and both the arc's tail and the arrowhead meet at 20, 8.5,
 * so they have to be moved together.
 */
export const RefreshIcon = icon(<path d="M20 12a8 8 0 1 1-2.5-5.8L20 8.5M20 3.5v5h-5" />);
export const PrinterIcon = icon(<><path d="M7 8V3.5h10V8M7 17H4V8h16v9h-3" /><path d="M7 14h10v6.5H7z" /></>);
/**
 * Not `PrinterIcon` with a line across: its outline is broken to leave room for the stroke, so a
 * change to the printer's shape has to be made in both.
 */
export const PrinterOffIcon = icon(<><path d="M9 8h11v9h-1M7 5V3.5h10V8M7 17H4V8h2M7 14h6M17 18.5v2H7V14" /><path d="m3 3 18 18" /></>);
export const ToolIcon = icon(<path d="M20.5 7.2a5 5 0 0 1-6.7 5.6L7 19.6a2 2 0 0 1-2.7-2.7l6.9-6.7a5 5 0 0 1 5.6-6.7L14 6.3l.7 3 3 .7Z" />);
export const LanguageIcon = icon(<><circle cx="12" cy="12" r="9" /><path d="M3 12h18M12 3c3 3 3.5 6 3.5 9s-.5 6-3.5 9c-3-3-3.5-6-3.5-9s.5-6 3.5-9Z" /></>);
export const WifiIcon = icon(<path d="M3 9.5a13 13 0 0 1 18 0M6.3 13a8.3 8.3 0 0 1 11.4 0M9.6 16.4a3.6 3.6 0 0 1 4.8 0M12 19.5v.1" />);
/**
 * The two outer arcs are broken around the stroke, while the inner arc and the dot are those of
 * `WifiIcon`.
 */
export const WifiOffIcon = icon(<path d="M3 9.5a13 13 0 0 1 4.5-2.8M11 5.8a13 13 0 0 1 10 3.7M6.3 13a8.3 8.3 0 0 1 4-2.2M15.5 11.6a8 8 0 0 1 2.2 1.4M9.6 16.4a3.6 3.6 0 0 1 4.8 0M12 19.5v.1M4 3l16 18" />);
/**
 * The second arrow is the first turned half round the centre: 4, 11 becomes 20, 13.
 */
export const SyncIcon = icon(<path d="M4 11a8 8 0 0 1 14.5-3.6L20.5 9.5M20.5 4.5v5h-5M20 13a8 8 0 0 1-14.5 3.6L3.5 14.5M3.5 19.5v-5h5" />);
export const CloudDoneIcon = icon(<><path d="M7 18.5a4.5 4.5 0 0 1-.6-9A6 6 0 0 1 18 10.3a4.1 4.1 0 0 1-.8 8.2Z" /><path d="m9.3 13.6 2 2 3.7-3.9" /></>);
/**
 * The awning's edge is three half circles, each 6 wide, which lead from 21 back to 3.
 */
export const ShopIcon = icon(<path d="M4 10v10h16V10M3 8l2-4.5h14L21 8a3 3 0 0 1-6 0 3 3 0 0 1-6 0 3 3 0 0 1-6 0ZM9.5 20v-6h5v6" />);
export const ConstructionIcon = icon(<path d="M3 7h18v6H3zM7.5 7l-3 6M13.5 7l-3 6M19.5 7l-3 6M6.5 13v7M17.5 13v7M4.5 20h4M15.5 20h4M6.5 4.5V7M17.5 4.5V7" />);
export const UpdateIcon = icon(<><circle cx="12" cy="12" r="9" /><path d="M12 16.5v-9M8.5 11 12 7.5l3.5 3.5" /></>);
export const DownloadIcon = icon(<path d="M12 4v11M7 10.5l5 5 5-5M4.5 20h15" />);
export const TrashIcon = icon(<path d="M4.5 6.5h15M9.5 6.5V4h5v2.5M6.5 6.5 7.5 20h9l1-13.5M10.3 10.5v6M13.7 10.5v6" />);
/**
 * The handle starts just outside the circle's line, near enough for the strokes to touch.
 */
export const SearchIcon = icon(<><circle cx="10.5" cy="10.5" r="6.5" /><path d="m15.5 15.5 5 5" /></>);
export const LockIcon = icon(<><rect x="5" y="10.5" width="14" height="10" rx="2" /><path d="M8 10.5V8a4 4 0 0 1 8 0v2.5" /></>);
export const UserIcon = icon(<><circle cx="12" cy="8" r="4" /><path d="M4.5 20.5a7.5 7.5 0 0 1 15 0" /></>);
export const ClockIcon = icon(<><circle cx="12" cy="12" r="9" /><path d="M12 7v5l3.5 2" /></>);
export const UserPlusIcon = icon(<><circle cx="10" cy="8" r="4" /><path d="M3 20.5a7 7 0 0 1 13-3.5M19 8v6M16 11h6" /></>);
export const BroomIcon = icon(<path d="m20 4-7 7M10.5 8.5l5 5-1.5 2-5.5-5.5ZM8.5 10 3.5 17l4 4 6.5-5.5M6 14.5l2 2" />);
export const TuneIcon = icon(<path d="M4 7h9M17 7h3M4 17h3M11 17h9M13 4.5v5M7 14.5v5" />);
export const EditIcon = icon(<path d="m4 20 1-4.2L16.6 4.2a2.2 2.2 0 0 1 3.2 3.2L8.2 19Z" />);
/**
 * `RefreshIcon` mirrored, with the hands of a clock added; the flipped sweep flag of the arc goes
 * with the mirroring.
 */
export const HistoryIcon = icon(<path d="M4 12a8 8 0 1 0 2.5-5.8L4 8.5M4 3.5v5h5M12 7.5V12l3 2" />);
export const UndoIcon = icon(<path d="M8.5 5 4 9.5 8.5 14M4.5 9.5H14a5.5 5.5 0 0 1 0 11h-3" />);
export const InboxIcon = icon(<path d="M4 13h4.5l1.5 3h4l1.5-3H20M4 13v6h16v-6L17 5H7Z" />);
export const BoxIcon = icon(<path d="M3.5 7.5 12 3l8.5 4.5v9L12 21l-8.5-4.5zM3.5 7.5 12 12l8.5-4.5M12 12v9" />);
export const PlusIcon = icon(<path d="M5 12h14M12 5v14" />);
export const EyeIcon = icon(<><path d="M2.5 12S6 5.5 12 5.5 21.5 12 21.5 12 18 18.5 12 18.5 2.5 12 2.5 12Z" /><circle cx="12" cy="12" r="3" /></>);
export const StarIcon = icon(<path d="m12 3.5 2.6 5.4 5.9.8-4.3 4.1 1 5.9-5.2-2.8-5.2 2.8 1-5.9L3.5 9.7l5.9-.8Z" />);
export const SwapIcon = icon(<path d="M4 8.5h15.5M15.5 4.5l4 4-4 4M20 15.5H4.5M8.5 11.5l-4 4 4 4" />);
export const WalletIcon = icon(<path d="M4 7.5h15a1.5 1.5 0 0 1 1.5 1.5v9a1.5 1.5 0 0 1-1.5 1.5H5A1.5 1.5 0 0 1 3.5 18V7A2.5 2.5 0 0 1 6 4.500h11M16.5 13.500v.1" />);
export const ReceiptIcon = icon(<path d="M6 3h12v18l-3-2-3 2-3-2-3 2zM9 8h6M9 12h6" />);
export const PictureIcon = icon(<><rect x="3.5" y="4.5" width="17" height="15" rx="2" /><path d="m4 17 4.5-4.5L12 16l4-4.5 4.5 5M9 9v.1" /></>);
export const PlayIcon = icon(<path d="M7 4.5v15l12-7.5Z" />);
export const ChevronDownIcon = icon(<path d="m7 10 5 5 5-5" />);
export const CalendarIcon = icon(<><rect x="4" y="5.5" width="16" height="15" rx="2" /><path d="M4 10.5h16M8.5 3.5v4M15.5 3.5v4" /></>);
/**
 * Each pan is closed by `z`, which draws the second cord back up to the beam.
 */
export const ScaleIcon = icon(<path d="M12 4v16M7 20h10M4 8h16M4 8l-2 6a3.2 3.2 0 0 0 4 0zM20 8l-2 6a3.2 3.2 0 0 0 4 0z" />);
export const FlashIcon = icon(<path d="M13 3 5 13.5h6L10.5 21 19 10.5h-6z" />);
export const SpeakerIcon = icon(<path d="M4 9.5v5h4l5 4v-13l-5 4zM16.5 9a4.5 4.5 0 0 1 0 6M19 6.5a8 8 0 0 1 0 11" />);
export const ShieldIcon = icon(<path d="M12 3 5 5.8v5.7c0 4.3 2.8 7.6 7 9.5 4.2-1.9 7-5.2 7-9.5V5.8zM9 12l2.2 2.2L15.2 10" />);
export const ScreenIcon = icon(<path d="M3.5 5h17v11h-17zM12 16v4M8 20h8" />);
export const CameraIcon = icon(<><path d="M4 7.5h4L9.5 5h5L16 7.5h4v11H4z" /><circle cx="12" cy="13" r="3.2" /></>);
export const CardIcon = icon(<path d="M3.5 6h17v12h-17zM3.5 10h17M7 14.5h4" />);
export const CopyIcon = icon(<path d="M9 9h10v11H9zM15 9V4H5v11h4" />);
export const NetworkIcon = icon(<><circle cx="12" cy="6" r="2.5" /><circle cx="5.5" cy="18" r="2.5" /><circle cx="18.5" cy="18" r="2.5" /><path d="M12 8.5v4M12 12.5l-5 3.4M12 12.5l5 3.4" /></>);
/**
 * Four curves, each taller than the one before: 13, 16, 18 and 20 high.
 */
export const NfcIcon = icon(<path d="M5 5.5c2.5 4 2.5 9 0 13M9 4c3.5 5 3.5 11 0 16M13.5 3c4 5.5 4 12.5 0 18M18 2c4.5 6.5 4.5 13.5 0 20" />);
export const KeyboardIcon = icon(<path d="M3 6.5h18v11H3zM6.5 10v.1M10 10v.1M14 10v.1M17.5 10v.1M8 14h8" />);
export const MicrophoneIcon = icon(<><rect x="8.5" y="3" width="7" height="11.5" rx="3.5" /><path d="M5 11.5a7 7 0 0 0 14 0M12 18.5V21M8.5 21h7" /></>);
/**
 * Drawn as an outline like the rest, since the frame sets `fill` to none.
 */
export const StopIcon = icon(<rect x="6.5" y="6.5" width="11" height="11" rx="1.5" />);
export const PauseIcon = icon(<path d="M8 5v14M16 5v14" />);
export const SunIcon = icon(<><circle cx="12" cy="12" r="4" /><path d="M12 3v2M12 19v2M3 12h2M19 12h2M5.6 5.6 7 7M17 17l1.4 1.4M5.6 18.4 7 17M17 7l1.4-1.4" /></>);
/**
 * The bullets are dots again, this time as lines of 0.1 to the side.
 */
export const ListIcon = icon(<path d="M9 6.5h11M9 12h11M9 17.5h11M4.5 6.5h.1M4.5 12h.1M4.5 17.5h.1" />);
/**
 * Each wheel is two half circles, out and back, because an arc that ends where it starts draws
 * nothing.
 */
export const TruckIcon = icon(<path d="M3 6h11v10H3zM14 9.5h3.5L21 13v3h-7M7 16v.1M17 16v.1M5.2 17.5a1.8 1.8 0 1 0 3.6 0 1.8 1.8 0 0 0-3.6 0M15.2 17.5a1.8 1.8 0 1 0 3.6 0 1.8 1.8 0 0 0-3.6 0" />);
