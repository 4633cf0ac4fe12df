import type { PreferencesPlatform } from '../src/platform/preferences';

/** Gives the till the demo's stand-ins for services outside the shop, except where it has an address of its own. */
export async function connectOutsideServices(address: string, preferences: PreferencesPlatform): Promise<void> {
  const known = await preferences.load();
  const standIns = { glm_api_base: address, face_api_base: address, location_api_base: address, weather_api_base: `${address}/weather` };
  for (const [key, value] of Object.entries(standIns)) {
    const own = known[key] && !String(known[key].value).startsWith('http://127.0.0.1:');
    if (!own) await preferences.write({ [key]: { type: 'string', value } });
  }
}
