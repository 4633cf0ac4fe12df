/*
 * Checks that the language setting survives a new start and that texts are looked up and filled
 * in, also from unreadable files. A restart is played by dropping the shared objects and
 * initializing the service again, while the stored files remain.
 */
import { expect, test, vi } from 'vitest';
import { startTill } from '../../test/till';
import { platform } from '../platform';
import { clearShared, shared } from '../utils/registry';
import { AppLanguage, LocalizationService, S, textOf } from './localization-service';

const settingsFile = 'documents/data/settings.json';
const restart = async (): Promise<string> => {
  clearShared();
  await shared(LocalizationService).initialize();
  return shared(LocalizationService).currentLanguage.code;
};

test('the chosen language outlives a restart, beside what others keep in the same file', async () => {
  await startTill();
  expect(await restart()).toBe('zh');
  await platform.files.writeText(settingsFile, '{"theme":"dark"}');
  await shared(LocalizationService).setLanguage(AppLanguage.ug);
  expect(await restart()).toBe('ug');
  expect(S('common.cancel')).toBe('بىكار قىلىش');
  expect(JSON.parse(await platform.files.readText(settingsFile))).toEqual({ theme: 'dark', language: 'ug' });
  // Cut-off JSON, a list and an unknown language all lead back to Chinese.
  for (const broken of ['{', '[]', '{"language":"fr"}']) {
    await platform.files.writeText(settingsFile, broken);
    expect(await restart()).toBe('zh');
  }
});

test('texts are found by dotted keys and filled in; without a text the key stands in', async () => {
  await startTill();
  const file = { a: { b: { c: 'x' } }, n: 3, f: true, l: [1, 2], greet: '{who}{who} {mark} {other}' };
  // Stands in for the text file of whichever language is loaded next.
  const assets = vi.spyOn(platform.assets, 'text').mockResolvedValue(JSON.stringify(file));
  await restart();
  // `a.b` is a branch without a text of its own, so it answers its key as `nowhere` does.
  expect(['a.b.c', 'n', 'f', 'l', 'a.b', 'nowhere'].map((key) => textOf(key))).toEqual(['x', '3', 'true', '[1,2]', 'a.b', 'nowhere']);
  // Places are filled in the order of the arguments: `{who}` becomes `{mark}`, which the next
  // argument fills. `$&` must arrive literally, not as a replacement pattern.
  expect(textOf('greet', { who: '{mark}', mark: '$&', unused: 1 })).toBe('$&$& $& {other}');
  assets.mockResolvedValue('{ not json');
  await shared(LocalizationService).setLanguage(AppLanguage.en);
  expect([textOf('a.b.c'), shared(LocalizationService).currentLanguage.code]).toEqual(['a.b.c', 'en']);
});
