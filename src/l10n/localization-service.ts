import { makeAutoObservable, observableRef, runInAction } from 'mobx';
import { platform } from '../platform';
import { folders } from '../platform/files';
import { debugLog } from '../utils/debug-logger';
import { shared } from '../utils/registry';
import type { TextKey } from './text-keys';

export const AppLanguage = {
  zh: { code: 'zh', nativeName: '简体中文', englishName: 'Chinese', locale: 'zh', direction: 'ltr' },
  en: { code: 'en', nativeName: 'English', englishName: 'English', locale: 'en', direction: 'ltr' },
  ug: { code: 'ug', nativeName: 'ئۇيغۇرچە', englishName: 'Uyghur', locale: 'ug', direction: 'rtl' },
} as const;
export type AppLanguage = (typeof AppLanguage)[keyof typeof AppLanguage];

export type TextArguments = Readonly<Record<string, string | number>>;

const settingsFile = `${folders.documents}/data/settings.json`;

/**
 * The texts of a language as its file holds them: by their whole keys. To put thousands into a map would hold up every
 * start; only a file whose texts are nested is unfolded, once a key asks for one of those.
 */
class Translations {
  private unfolded: ReadonlyMap<string, string> | null = null;

  constructor(
    private readonly texts: Readonly<Record<string, unknown>>,
    private readonly isolatesPlaces = false,
  ) {}

  get size(): number {
    return Object.keys(this.texts).length;
  }

  get(key: string): string | undefined {
    const known = Object.hasOwn(this.texts, key) ? this.texts[key] : undefined;
    if (known === undefined && !key.includes('.')) return undefined;
    const text = typeof known === 'string' ? known : (this.unfolded ??= new Map(flatten(this.texts))).get(key);
    return text && this.isolatesPlaces ? isolatePlaces(text) : text;
  }
}

/** The language of the till and its texts, read from the file of that language. */
export class LocalizationService {
  currentLanguage: AppLanguage = AppLanguage.zh;
  translations: Pick<ReadonlyMap<string, string>, 'get' | 'size'> = new Translations({});
  private readonly missing = new Set<string>();

  constructor() {
    makeAutoObservable<LocalizationService, 'missing'>(this, { currentLanguage: observableRef, translations: observableRef, missing: false }, { deep: false });
  }

  get currentLocale(): string {
    return this.currentLanguage.locale;
  }

  async initialize(): Promise<void> {
    const { language } = await readSettings();
    this.currentLanguage = Object.values(AppLanguage).find(({ code }) => code === language) ?? AppLanguage.zh;
    await this.load(this.currentLanguage);
    console.log(`✅ 语言加载成功: ${this.currentLanguage.nativeName}`);
  }

  /** Texts that are on screen follow by themselves. */
  async setLanguage(language: AppLanguage): Promise<void> {
    if (language === this.currentLanguage) return;
    this.currentLanguage = language;
    await this.load(language);
    try {
      await platform.files.writeText(settingsFile, JSON.stringify({ ...(await readSettings()), language: language.code }));
      console.log(`✅ 语言已切换: ${language.nativeName}`);
    } catch (error) {
      debugLog(`⚠️ 语言保存失败: ${String(error)}`);
    }
  }

  translate(key: string, args: TextArguments = {}): string {
    let text = this.translations.get(key) ?? key;
    // Some names are given as they are shown, and have no key.
    if (text === key && key.includes('.') && !key.startsWith('common.')) this.reportMissing(key);
    for (const [name, value] of Object.entries(args)) text = text.replaceAll(`{${name}}`, () => String(value));
    return text;
  }

  private async load(language: AppLanguage): Promise<void> {
    const translations = await readTranslations(language);
    // Another language may have been chosen meanwhile.
    if (this.currentLanguage === language) runInAction(() => (this.translations = translations));
  }

  /** Once for each key: a text is asked for whenever its screen is drawn. */
  private reportMissing(key: string): void {
    if (this.missing.has(key)) return;
    this.missing.add(key);
    debugLog(`⚠️ 翻译未找到: ${key}（已加载 ${this.translations.size} 条）`);
  }
}

/**
 * The text of a key in the language of the till: `S('sync.pending_count', { count: 3 })`. The compiler knows the keys,
 * those that are put together from a union too: `S(`database.${trouble}`)`.
 */
export const S = (key: TextKey, args?: TextArguments): string => shared(LocalizationService).translate(key, args);

/** The text of a key that only a running till knows, from a setting or an answer of the server; without a text, the key itself. */
export const textOf = (key: string, args?: TextArguments): string => shared(LocalizationService).translate(key, args);

/** Without its file a language shows the keys: the till goes on working. */
async function readTranslations({ code, direction }: AppLanguage): Promise<Translations> {
  try {
    return new Translations(Object(JSON.parse(await platform.assets.text(`locales/${code}.json`))), direction === 'rtl');
  } catch (error) {
    debugLog(`❌ 加载翻译文件失败 [${code}]: ${String(error)}`);
    return new Translations({});
  }
}

/** Figures keep their own order among words that run from right to left: ¥5.00 must not become 5.00¥, nor 3/10 become 10/3, nor 2-6 become 6-2. */
const isolatePlaces = (text: string): string => text.replace(/[¥×x#]?(?:0\.)?\{\w+\}(?:\/(?:10|\{\w+\}))?%?|\d+[-~]\d+/g, '\u2068$&\u2069');

function flatten(texts: object, prefix = ''): [string, string][] {
  return Object.entries(texts).flatMap(([name, value]): [string, string][] => {
    const key = prefix ? `${prefix}.${name}` : name;
    if (value && typeof value === 'object' && !Array.isArray(value)) return flatten(value, key);
    return [[key, Array.isArray(value) ? JSON.stringify(value) : String(value)]];
  });
}

/** Other parts of the till may keep entries of their own in the file. */
async function readSettings(): Promise<Record<string, unknown>> {
  try {
    if (!(await platform.files.status(settingsFile))) return {};
    const settings: unknown = JSON.parse(await platform.files.readText(settingsFile));
    if (settings && typeof settings === 'object' && !Array.isArray(settings)) return settings as Record<string, unknown>;
    throw new Error('not an object');
  } catch (error) {
    debugLog(`⚠️ 读取设置失败: ${String(error)}`);
    return {};
  }
}
