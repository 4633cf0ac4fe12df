import type { Routes } from '../call';
import { counterRoutes } from '../devices/counter-page';
import { deviceRoutes } from './device';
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
import { tradeRoutes } from './trade';

export const routes: Routes = {
  ...deviceRoutes,
  ...sessionRoutes,
  ...productRoutes,
  ...productCodeRoutes,
  ...pictureRoutes,
  ...memberRoutes,
  ...memberMoneyRoutes,
  ...miniprogramRoutes,
  ...orderRoutes,
  ...paymentRoutes,
  ...paymentChannelRoutes,
  ...tradeRoutes,
  ...stationRoutes,
  ...reportRoutes,
  ...counterRoutes,
};
