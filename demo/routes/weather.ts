import type { Routes } from '../call';

/** The demo shop lies where the sun shines. */
export const weatherRoutes: Routes = {
  'GET /json/': { open: true, answer: () => ({ city: '杭州市' }) },
  'GET /weather/*': { open: true, answer: () => ({ current_condition: [{ temp_C: '24', weatherCode: '113' }] }) },
};
