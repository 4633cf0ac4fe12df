import type { Routes } from '../call';
import { counterRoutes } from '../devices/counter-page';
import { deviceRoutes } from './device';
import { groupCouponRoutes } from './group-coupons';
import { inventoryRoutes } from './inventory';
import { memberMoneyRoutes } from './member-money';
import { memberRoutes } from './members';
import { paymentChannelRoutes } from '../payment-channels';
import { miniprogramRoutes } from './miniprogram';
import { orderRoutes } from './orders';
import { paymentRoutes } from './payments';
import { pictureRoutes } from './pictures';
import { productCodeRoutes } from './product-codes';
import { productRoutes } from './products';
import { reportRoutes } from './reports';
import { sessionRoutes } from './session';
import { stationRoutes } from './stations';
import { timesCardRoutes } from './times-cards';
import { tradeRoutes } from './trade';

export const routes: Routes = {
  ...deviceRoutes,
  ...sessionRoutes,
  ...productRoutes,
  ...productCodeRoutes,
  ...pictureRoutes,
  ...memberRoutes,
  ...memberMoneyRoutes,
  ...timesCardRoutes,
  ...miniprogramRoutes,
  ...groupCouponRoutes,
  ...orderRoutes,
  ...paymentRoutes,
  ...paymentChannelRoutes,
  ...tradeRoutes,
  ...inventoryRoutes,
  ...stationRoutes,
  ...reportRoutes,
  ...counterRoutes,
};
