/*
 * Draws the icons of the statistics screen and assigns one to each of its tabs, partly from the
 * icons shared with the shell. The paths are drawn once, when the module loads.
 */
import { ClockIcon, icon, ListIcon, SwapIcon, UserIcon } from '../../widgets/shell/icons';
import type { StatisticsTab } from './statistics-state';

const DayIcon = icon(<path d="M4.5 6h15v14h-15ZM4.5 10h15M8.5 3.5V7M15.5 3.5V7M9 14h2v2H9Z" />);
const ChartIcon = icon(<path d="M4 20.5h16M7 17v-5M12 17V6M17 17V9.5" />);
const SlipIcon = icon(<path d="M6.5 3.5v17l1.9-1.3 1.8 1.3 1.8-1.3 1.8 1.3 1.8-1.3 1.9 1.3v-17ZM9.5 8h5M9.5 11.5h5M9.5 15h5" />);
const ShapesIcon = icon(<><path d="m12 3.5 4.3 7H7.7Z" /><circle cx="7" cy="17" r="3.3" /><path d="M13.5 13.8h6.4v6.4h-6.4Z" /></>);
export const CloudOffIcon = icon(<path d="M9 6a6 6 0 0 1 9 4.3 4.1 4.1 0 0 1 2 6.7M16.5 18.5H7a4.5 4.5 0 0 1-.6-9M4 3.5l16 17" />);
const TrendIcon = icon(<path d="m3.5 17 6-6 4 4 7-8M15.5 7h5v5" />);

/**
 * Being a Record over StatisticsTab, it won't compile while a tab has no icon. CloudOffIcon is
 * exported by itself because no tab uses it.
 */
export const tabIcons: Readonly<Record<StatisticsTab, typeof ClockIcon>> = {
  current_shift: ClockIcon,
  today: DayIcon,
  business: ChartIcon,
  shift_records: SwapIcon,
  member_consume: UserIcon,
  refund_gift: SlipIcon,
  category: ShapesIcon,
  product: ListIcon,
  profit: TrendIcon,
};
