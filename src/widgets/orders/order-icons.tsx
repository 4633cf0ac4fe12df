import { icon } from '../shell/icons';

export const BagIcon = icon(<path d="M5 8h14l1 12.5H4ZM8.5 8a3.5 3.5 0 0 1 7 0M8.5 11.5v.1M15.5 11.5v.1" />);
export const ReceiptIcon = icon(<path d="M6 3h12v18l-3-2-3 2-3-2-3 2zM9 8h6M9 12h6" />);
export const UndoIcon = icon(<path d="M8.5 5 4 9.5 8.5 14M4.5 9.5H14a5.5 5.5 0 0 1 0 11h-3" />);
export const HistoryIcon = icon(<path d="M4 12a8 8 0 1 0 2.5-5.8L4 8.5M4 3.5v5h5M12 7.5V12l3 2" />);
export const GiftIcon = icon(<path d="M4.5 12v8.5h15V12M3.5 8h17v4h-17ZM12 8v12.5M12 8C9 8 7 7 7 5.3 7 3.5 9.5 3 12 8ZM12 8c3 0 5-1 5-2.7C17 3.5 14.5 3 12 8Z" />);
export const BoxIcon = icon(<path d="M3.5 7.5 12 3l8.5 4.5v9L12 21l-8.5-4.5zM3.5 7.5 12 12l8.5-4.5M12 12v9" />);
export const InboxIcon = icon(<path d="M4 13h4.5l1.5 3h4l1.5-3H20M4 13v6h16v-6L17 5H7Z" />);
export const TicketIcon = icon(<path d="M3.5 7h17v3.5a1.5 1.5 0 0 0 0 3V17h-17v-3.5a1.5 1.5 0 0 0 0-3ZM9 7v10" />);
export const PriceTagIcon = icon(<path d="M3.5 12.5V4h8.5L20.5 12.5l-8 8ZM7.5 8v.1" />);
export const TrendIcon = icon(<path d="m3.5 6.5 6 6 3.5-3.5 7.5 7.5M20.5 11v5.5H15" />);
export const LayersIcon = icon(<path d="m12 3.5 8.5 4.5-8.5 4.5L3.5 8ZM4 12l8 4.5 8-4.5M4 16l8 4.5 8-4.5" />);
export const SwapIcon = icon(<path d="M4 8.5h15.5M15.5 4.5l4 4-4 4M20 15.5H4.5M8.5 11.5l-4 4 4 4" />);
export const VideoIcon = icon(<path d="M3.5 6.5h12v11h-12ZM15.5 10.5l5-3v9l-5-3" />);
export const PlayIcon = icon(<path d="M7 4.5v15l12-7.5Z" />);
