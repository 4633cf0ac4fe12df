/*
 * Checks the whole greeting for given hours, cities and weather, with the platform's HTTP replaced
 * by a function that answers from the table row. The two made-up addresses in the preferences tell
 * it which service is being asked.
 */
import dayjs from 'dayjs';
import { beforeEach, expect, test } from 'vitest';
import { startTill } from '../../../test/till';
import { platform } from '../../platform';
import { weatherGreeting } from './weather-greeting';

beforeEach(async () => {
  await startTill();
  await platform.preferences.setString('location_api_base', 'https://where');
  await platform.preferences.setString('weather_api_base', 'https://sky');
});

const weather = (weatherCode: string, temp_C: string) => ({ current_condition: [{ weatherCode, temp_C }] });

// The rows also fix what wins: rain at -3 degrees brings the umbrella, not the cold. 'N/A' is
// spoken but brings no advice. A failing weather service still leaves a greeting with fair
// weather, a failing city service only the plain welcome.
test.each([
  ['09:30', { city: '杭州市' }, weather('116', '33'), '亲爱的顾客朋友们上午好！杭州市今日天气局部多云，气温33度，天气炎热，注意防暑，欢迎光临本店选购！'],
  ['12:00', { city: '杭州市' }, weather('227', '-3'), '亲爱的顾客朋友们下午好！杭州市今日天气有雨，气温-3度，出门记得带伞，欢迎光临本店选购！'],
  ['18:00', { city: '' }, weather('176', 'N/A'), '亲爱的顾客朋友们晚上好！本地今日天气多云，气温N/A度，欢迎光临本店选购！'],
  ['18:00', { city: '' }, null, '亲爱的顾客朋友们晚上好！本地今日天气晴朗，欢迎光临本店选购！'],
  ['18:00', null, weather('113', '20'), '亲爱的顾客朋友们，欢迎光临本店，祝您购物愉快！'],
])('at %s, in %j with %j', async (time, place, sky, greeting) => {
  const asked: string[] = [];
  const request = async ({ url }: { url: string }) => {
    asked.push(url);
    const answer = url.startsWith('https://where') ? place : sky;
    if (!answer) throw new Error('no answer');
    return { status: 200, headers: {}, body: new TextEncoder().encode(JSON.stringify(answer)) };
  };
  Object.assign(platform, { http: { request } });
  expect(await weatherGreeting(dayjs(`2026-12-24T${time}`))).toBe(greeting);
  // An empty city is asked for as 本地, the word that the greeting speaks too.
  if (place) expect(asked).toEqual(['https://where/json/?lang=zh-CN', `https://sky/${encodeURIComponent(place.city || '本地')}?format=j1`]);
});
