/*
 * Composes a spoken welcome from the hour, the city and the current weather. The city is looked up
 * first, because the weather is asked for by its name. Failures are caught at two levels: without
 * weather the greeting goes on with a clear sky and no temperature, while a failed city request
 * leads to a welcome without either.
 */
import dayjs from 'dayjs';
import { platform } from '../../platform';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';
import { exchange } from '../../utils/http';
import { objectOf, objectsOf, parseJson } from '../../utils/json';

/** The preferences that name the addresses of the installation's services: one tells in which city the shop is, the other its weather. */
const places = { location: 'location_api_base', weather: 'weather_api_base' } as const;
const patience = { connect: 8000, send: 8000, receive: 8000 };

interface Weather {
  sky: string;
  /** Degrees, as the service writes them; empty where it gives none. */
  temperature: string;
}

/**
 * Both addresses are needed; an empty one counts as absent.
 */
export const knowsWeather = (): boolean => Object.values(places).every((key) => platform.preferences.getString(key));

/** A welcome for whoever comes in, with today's weather where it can be had. */
export async function weatherGreeting(now = dayjs()): Promise<string> {
  try {
    const city = (await findCity()) || '本地';
    const { sky, temperature } = await readWeather(city);
    // An empty temperature stays empty here, so the whole phrase drops out.
    const degrees = temperature && `，气温${temperature}度`;
    return `亲爱的顾客朋友们${greetingAt(now.hour())}！${city}今日天气${sky}${degrees}${adviceFor(sky, temperature)}，欢迎光临本店选购！`;
  } catch (error) {
    debugLog(`⚠️ 获取天气失败: ${errorText(error)}`);
    return '亲爱的顾客朋友们，欢迎光临本店，祝您购物愉快！';
  }
}

async function lookUp(service: keyof typeof places, path: string, query: Record<string, string>): Promise<Record<string, unknown> | null> {
  const { status, text } = await exchange('GET', `${platform.preferences.getString(places[service])}/${path}`, { query, timeouts: patience });
  // Another status gives null and no error, so the city falls back to 本地 and the weather to fair;
  // only a request without an answer, or a failure in reading it, can throw.
  return status === 200 ? objectOf(parseJson(text)) : null;
}

const findCity = async (): Promise<string> => String((await lookUp('location', 'json/', { lang: 'zh-CN' }))?.city ?? '');

async function readWeather(city: string): Promise<Weather> {
  const fair = { sky: '晴朗', temperature: '' };
  try {
    const answer = await lookUp('weather', encodeURIComponent(city), { format: 'j1' });
    const [current] = objectsOf(answer?.current_condition);
    return current ? { sky: skyOf(String(current.weatherCode ?? '113')), temperature: String(current.temp_C ?? '') } : fair;
  } catch (error) {
    debugLog(`⚠️ 获取天气详情失败: ${errorText(error)}`);
    return fair;
  }
}

/**
 * The first match counts. Fog must stand before rain, since 248 and 260 also begin with 2.
 */
const skies: readonly [RegExp, string][] = [
  [/^113$/, '晴天'],
  [/^116$/, '局部多云'],
  [/^(143|248|260)$/, '有雾'],
  [/^[23]/, '有雨'],
  [/^6/, '有雪'],
];

/**
 * Codes that match no row, such as 176, are called cloudy.
 */
const skyOf = (code: string): string => skies.find(([codes]) => codes.test(code))?.[1] ?? '多云';

const greetingAt = (hour: number): string => (hour < 12 ? '上午好' : hour < 18 ? '下午好' : '晚上好');

/**
 * The sky goes before the temperature, so there is one piece of advice at most.
 */
function adviceFor(sky: string, temperature: string): string {
  if (sky.includes('雨')) return '，出门记得带伞';
  if (sky.includes('雪')) return '，注意保暖防滑';
  if (sky.includes('雾')) return '，能见度较低，出行注意安全';
  // `Number('')` would be 0 and warn of cold. NaN fails both comparisons, so a missing or
  // unreadable temperature gives no advice; neither do 5 and 30 themselves.
  const degrees = Number(temperature || NaN);
  if (degrees > 30) return '，天气炎热，注意防暑';
  return degrees < 5 ? '，天气寒冷，注意保暖' : '';
}
