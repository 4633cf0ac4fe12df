/*
 * Exercises the settings file and the secrets file on a real disk, in a temporary folder. In the
 * first two tests, a start builds a new host over the same paths, so what it reads comes from the
 * files and not from the memory of the host that wrote them. The last test joins both hosts and
 * checks that values leave the one and arrive in the other.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { Preferences } from '../src/platform/preferences';
import { temporaryFolder } from '../test/till';
import { PreferencesHost } from './preferences';
import { hideTypedSecrets, SecretsHost } from './secrets';

test('settings keep their kinds, and a damaged file gives way to the one before it', async () => {
  const file = join(temporaryFolder(), 'preferences.json');
  const start = (): Promise<Preferences> => Preferences.load(new PreferencesHost(file));
  const preferences = await start();
  await preferences.setDouble('rate', 4);
  await Promise.all([preferences.setInt('port', 8080), preferences.setStrings('recent', ['苹果'])]);
  const stored = await start();
  expect([stored.getDouble('rate'), stored.getInt('rate'), stored.getInt('port'), stored.getStrings('recent')]).toEqual([4, null, 8080, ['苹果']]);

  await stored.setInt('port', 9090);
  // Forty characters end in the middle of the JSON, so the parser refuses the file and loading
  // turns to the previous copy. That copy was made just before the port became 9090, hence 8080
  // below.
  writeFileSync(file, readFileSync(file, 'utf8').slice(0, 40));
  const rescued = await start();
  expect([rescued.getDouble('rate'), rescued.getInt('port')]).toEqual([4, 8080]);
  // The damaged file must not be copied over the good one here. The new file is built from the
  // rescued values, and the added key comes last.
  await rescued.setBool('sound', true);
  expect((await start()).keys()).toEqual(['rate', 'port', 'recent', 'sound']);
});

test('a secret is never in the clear on the disk, and outlives a start', async () => {
  const folder = temporaryFolder();
  const start = (): SecretsHost => new SecretsHost(join(folder, 'secrets.json'), join(folder, 'secrets.key'));
  const secrets = start();
  await Promise.all([secrets.set('token', 'abc-密'), secrets.set('password', 'open sesame')]);
  expect(readFileSync(join(folder, 'secrets.json'), 'utf8')).not.toMatch(/abc|sesame/);
  // Each host here is new, so the encryption key has to come from its file as well.
  expect([await start().get('token'), await start().get('password'), await start().get('other')]).toEqual(['abc-密', 'open sesame', null]);
  await start().remove('token');
  expect(await start().get('token')).toBeNull();
});

test('keys that were typed among the settings move to the secrets, and no copy keeps them', async () => {
  const folder = temporaryFolder();
  const file = join(folder, 'preferences.json');
  const storage = { bucket: 'shop', endpoint: 'oss.example', keyId: 'a', keySecret: 'sesame' };
  // The second without its kind, as a hand may type it, and all of it as some editors write it.
  const typed = { object_storage: { type: 'string', value: storage }, pexels_api_key: 'open', sound: { type: 'bool', value: true } };
  writeFileSync(file, `\uFEFF${JSON.stringify(typed)}`);
  const secrets = new SecretsHost(join(folder, 'secrets.json'), join(folder, 'secrets.key'));
  await hideTypedSecrets(new PreferencesHost(file), secrets);
  // An object arrives as JSON text, a string as it was typed.
  expect([JSON.parse((await secrets.get('object_storage'))!), await secrets.get('pexels_api_key')]).toEqual([storage, 'open']);
  expect((await Preferences.load(new PreferencesHost(file))).keys()).toEqual(['sound']);
  expect([file, `${file}.previous`].map((path) => readFileSync(path, 'utf8')).join('')).not.toMatch(/sesame|open/);
});
