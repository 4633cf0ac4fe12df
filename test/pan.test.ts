/*
 * Tests recognition of goods on the pan at two levels. The first two tests drive the engine inside
 * the machine page: they teach it, ask what it knows, and change the empty pan, the region or the
 * model in between. The third opens a whole till and records what it fetches, once with
 * recognition off and once with it on. What evaluate returns is compared out here in the test
 * process.
 */
import { join } from 'node:path';
import { expect } from 'vitest';
import { PreferencesHost } from '../host/preferences';
import { browserTest, logIn, openTill } from './browser';
import { openMachinePage } from './machine-page';
import { temporaryFolder } from './till';

browserTest('the engine knows goods again in another light, and takes the empty pan for none', async () => {
  const page = await openMachinePage();
  const seen = await page.evaluate(async () => {
    const { engine, lay, muteScale, teach, teachAll, recogniseAll, recogniseParts, photograph } = await (await (await window.machine).recognition()).openPan();
    await engine.begin();
    await teachAll();
    const known = await recogniseAll();
    const cut = await photograph();
    const parts = await recogniseParts();
    // The entries are evaluated from left to right: the first attempt is made before the scale is
    // muted, the second after it. Both have to be refused while goods still lie there.
    const isEmptyWithGoods = [await engine.registerEmptyPan(), (muteScale(), await engine.registerEmptyPan())];
    lay(null);
    const isEmpty = await engine.registerEmptyPan();
    const onEmptyPan = await engine.recognise();
    const knownBesideEmptyPan = await recogniseAll();
    await engine.setRoi({ x: 80, y: 20, width: 460, height: 440 });
    const knownInRegion = await recogniseAll();
    lay('cabbage');
    await teach('lettuce', 'tomatoes');
    // The cabbage has just been taught as lettuce together with the code of the tomatoes. From
    // then on the tomatoes must come back without a name while the bananas stay known; the third
    // answer is left out of the comparison.
    return { known, cut, parts, isEmptyWithGoods, isEmpty, onEmptyPan, knownBesideEmptyPan, knownInRegion, withCodeOfTomatoes: await recogniseAll() };
  });
  const all = ['tomatoes', 'bananas', 'cabbage'];
  expect(seen).toMatchObject({ known: all, parts: ['cabbage'], isEmptyWithGoods: [false, false], isEmpty: true, onEmptyPan: [], knownBesideEmptyPan: all, knownInRegion: all });
  expect(seen.withCodeOfTomatoes.slice(0, 2)).toEqual(['', 'bananas']);
  // The cabbage alone, with a little around it.
  expect(seen.cut.width).toBeGreaterThan(240);
  expect(seen.cut.width).toBeLessThan(290);
});

browserTest('the model of a shop takes the place of the built-in one, and begins with nothing learned', async () => {
  const page = await openMachinePage();
  const seen = await page.evaluate(async () => {
    const { engine, teachAll, recogniseAll, installModel, countSamples } = await (await (await window.machine).recognition()).openPan();
    await engine.begin();
    await teachAll();
    await installModel();
    await engine.end();
    // The engine is ended and begun again so that it starts with the installed model. The three
    // empty names expected next show that what was taught before is not used with it.
    await engine.begin();
    const known = await recogniseAll();
    await teachAll();
    // The counts are taken after both rounds of teaching. Nine samples for each model mean that
    // the second round neither replaced nor added to those of the built-in one.
    return { known, knownNow: await recogniseAll(), samples: [await countSamples('builtin'), await countSamples('resnet18')] };
  });
  expect(seen).toEqual({ known: ['', '', ''], knownNow: ['tomatoes', 'bananas', 'cabbage'], samples: [9, 9] });
});

browserTest('recognition that is switched off costs nothing: neither model nor camera is loaded', async () => {
  // The pass with recognition on is the check on the other: it proves that a loaded camera or
  // worker would show up in the list.
  for (const isOn of [false, true]) {
    const data = temporaryFolder();
    await new PreferencesHost(join(data, 'preferences.json')).write({ ai_recognition_enabled: { type: 'bool', value: isOn } });
    const fetched: string[] = [];
    const { page, demo, machine } = await openTill({ data, hasPan: true, prepare: async (page) => page.context().on('request', (request) => fetched.push(request.url())) });
    const { snapshot } = machine.camera;
    machine.camera.snapshot = () => {
      fetched.push('camera');
      // Called on the camera itself, because the method was taken off its object and would
      // otherwise lose its this.
      return snapshot.call(machine.camera);
    };
    // This request comes from the test process and not from the page, so it does not enter the
    // list although its address contains the word camera.
    await fetch(`${demo.url}/counter/camera`, { method: 'POST', headers: { 'Content-Type': 'image/jpeg' }, body: 'a picture' });
    await logIn(page);
    await fetch(`${demo.url}/counter/scale?load=0.6`, { method: 'POST' });
    // The weight on the screen shows that the load has reached the till. With recognition off the
    // poll below is content at its first look, so looking before this would prove little.
    await page.getByText('0.600 kg').waitFor();
    const loaded = () => ['camera', 'feature-worker'].map((part) => fetched.some((url) => url.includes(part)));
    await expect.poll(loaded).toEqual([isOn, isOn]);
  }
});
