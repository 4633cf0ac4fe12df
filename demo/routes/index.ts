import type { Routes } from '../call';
import { cameraRoutes } from '../devices/camera';
import { counterRoutes } from '../devices/counter-page';
import { labelRoutes } from '../devices/label-panel';
import { voiceRoutes } from '../devices/voice-panel';
import { deviceRoutes } from './device';
import { displayMediaRoutes } from './display-media';
import { faceServiceRoutes } from './face-service';
import { groupCouponRoutes } from './group-coupons';
import { inventoryRoutes } from './inventory';
import { languageModelRoutes } from './language-model';
import { memberMoneyRoutes } from './member-money';
import { memberRoutes } from './members';
import { paymentChannelRoutes } from '../payment-channels';
import { miniprogramRoutes } from './miniprogram';
import { orderRoutes } from './orders';
import { paymentRoutes } from './payments';
import { pricePanelRoutes } from '../devices/price-panels';
import { pushRoutes } from '../push-panel';
import { pictureRoutes } from './pictures';
import { printTemplateRoutes } from './print-templates';
import { productCodeRoutes } from './product-codes';
import { productRoutes } from './products';
import { reportRoutes } from './reports';
import { sessionRoutes } from './session';
import { stationRoutes } from './stations';
import { timesCardRoutes } from './times-cards';
import { tradeRoutes } from './trade';
import { weatherRoutes } from './weather';

/**
 * A new module has to be imported and spread here for its routes to be in the table. Order matters
 * where two modules use the same key: the later spread silently replaces the earlier handler.
 */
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
  ...displayMediaRoutes,
  ...groupCouponRoutes,
  ...orderRoutes,
  ...paymentRoutes,
  ...paymentChannelRoutes,
  ...tradeRoutes,
  ...inventoryRoutes,
  ...printTemplateRoutes,
  ...stationRoutes,
  ...reportRoutes,
  ...counterRoutes,
  ...cameraRoutes,
  ...labelRoutes,
  ...pricePanelRoutes,
  ...pushRoutes,
  ...languageModelRoutes,
  ...faceServiceRoutes,
  ...weatherRoutes,
  ...voiceRoutes,
};
