import type { Routes } from '../call';
import { deviceRoutes } from './device';
import { memberRoutes } from './members';
import { orderRoutes } from './orders';
import { pictureRoutes } from './pictures';
import { productCodeRoutes } from './product-codes';
import { productRoutes } from './products';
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
  ...orderRoutes,
  ...tradeRoutes,
  ...stationRoutes,
};
