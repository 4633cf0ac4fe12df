/*
 * Merges the routes of the payment channels into one table; if two channels shared a key, the one
 * spread later would silently replace the other.
 */
import type { Routes } from '../call';
import { aifuRoutes } from './aifu';
import { bichengfuRoutes } from './bichengfu';
import { haodaRoutes } from './haoda';
import { jialianRoutes } from './jialian';
import { leshuaRoutes } from './leshua';
import { shouqianbaRoutes } from './shouqianba';
import { suixingfuRoutes } from './suixingfu';
import { zhangyinRoutes } from './zhangyin';

export const paymentChannelRoutes: Routes = {
  ...aifuRoutes,
  ...bichengfuRoutes,
  ...haodaRoutes,
  ...jialianRoutes,
  ...leshuaRoutes,
  ...shouqianbaRoutes,
  ...suixingfuRoutes,
  ...zhangyinRoutes,
};
