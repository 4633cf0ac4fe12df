import { makeAutoObservable, observableRef, runInAction } from 'mobx';
import { LabelTemplatePreset, type LabelTemplateType } from '../../models/label-template-preset';
import { readList } from '../../models/read-json';
import { SavedLabelTemplate } from '../../models/saved-label-template';
import { platform } from '../../platform';
import { folders } from '../../platform/files';
import { debugLog } from '../../utils/debug-logger';
import { Turns } from '../../utils/turns';

const file = `${folders.documents}/data/label_templates.json`;
/** What a damaged file held, for whoever wants to save something of it. */
const keptFile = `${folders.documents}/data/label_templates.damaged.json`;

type Templates = readonly SavedLabelTemplate[];

const ownSizes = { productLabel: 'custom_product', shelfTag: 'custom_shelf', onlineOrder: 'custom_online', custom: 'custom_shelf' } as const;

/** The built-in template that its kind of label begins with. */
const standard = { productLabel: 'product_40x30', shelfTag: 'shelf_75x38', onlineOrder: 'online_order_40x30' } as const;

/** The layouts of the shop's labels. A change that could not be stored is taken back, and throws. */
export class LabelTemplateService {
  /** In the order in which they were made; replaced whole. */
  templates: Templates = [];
  private loading: Promise<void> | undefined;
  private isDamaged = false;
  private readonly turns = new Turns();

  constructor() {
    makeAutoObservable<this, 'loading' | 'isDamaged' | 'turns'>(this, { templates: observableRef, loading: false, isDamaged: false, turns: false }, { deep: false, autoBind: true });
  }

  /** Whoever needs templates calls this first; they are read once. */
  initialize(): Promise<void> {
    return (this.loading ??= this.load());
  }

  getTemplatesByType(type: LabelTemplateType): SavedLabelTemplate[] {
    return this.templates.filter((template) => typeOf(template) === type);
  }

  /** The one that its kind of label is printed with. */
  getDefaultTemplate(type: LabelTemplateType): SavedLabelTemplate | null {
    const ofType = this.getTemplatesByType(type);
    return ofType.find(({ isDefault }) => isDefault) ?? ofType[0] ?? null;
  }

  getTemplateById(id: string): SavedLabelTemplate | null {
    return this.templates.find((template) => template.id === id) ?? null;
  }

  /** What is still being edited: it prints at once, and is stored with the next change that is. */
  change(template: SavedLabelTemplate): void {
    this.templates = this.templates.map((known) => (known.id === template.id ? template : known));
  }

  /** In the place of the one with its number, or as a new one. */
  saveTemplate(template: SavedLabelTemplate): Promise<void> {
    const saved = { ...template, updatedAt: new Date() };
    return this.store((templates) => (templates.some(({ id }) => id === saved.id) ? templates.map((known) => (known.id === saved.id ? saved : known)) : [...templates, saved]));
  }

  /** A built-in one is back at the next start. */
  deleteTemplate(id: string): Promise<void> {
    return this.store((templates) => templates.filter((template) => template.id !== id));
  }

  /** As it was made: one of the shop's own size becomes empty. */
  async resetTemplate(id: string): Promise<void> {
    const template = this.getTemplateById(id);
    if (!template) return;
    const preset = LabelTemplatePreset.getAllPresets().find((preset) => preset.id === template.presetId);
    await this.saveTemplate({ ...template, elements: [], ...(preset && { width: preset.width, height: preset.height, backgroundImage: preset.backgroundImage, elements: preset.elements }) });
  }

  async duplicateTemplate(id: string): Promise<SavedLabelTemplate> {
    const template = this.getTemplateById(id);
    if (!template) throw new Error('模板不存在');
    return this.add({ ...template, name: `${template.name} (副本)`, isDefault: false, createdAt: new Date() });
  }

  setDefaultTemplate(id: string): Promise<void> {
    const chosen = this.getTemplateById(id);
    const type = chosen && typeOf(chosen);
    return this.store((templates) => templates.map((template) => (typeOf(template) === type ? { ...template, isDefault: template.id === id } : template)));
  }

  createFromPreset(presetId: string, customName?: string): Promise<SavedLabelTemplate> {
    const presets = LabelTemplatePreset.getAllPresets();
    return this.add(SavedLabelTemplate.fromPreset(presets.find(({ id }) => id === presetId) ?? presets[0]!, customName));
  }

  /** Millimetres of the shop's own choice, and nothing on them yet. */
  createCustomTemplate({ name, width, height, type }: { name: string; width: number; height: number; type: LabelTemplateType }): Promise<SavedLabelTemplate> {
    return this.add(SavedLabelTemplate.fromPreset({ id: ownSizes[type], name, type, width, height, backgroundImage: null, elements: [] }));
  }

  /** Two that are made in the same moment get two numbers. */
  private async add(template: SavedLabelTemplate): Promise<SavedLabelTemplate> {
    let number = Date.now();
    while (this.getTemplateById(`${template.presetId}_${number}`)) number++;
    const added = { ...template, id: `${template.presetId}_${number}` };
    await this.saveTemplate(added);
    return added;
  }

  private async load(): Promise<void> {
    const stored = await this.read();
    const templates = withDefaults(withBuiltIn(stored ?? []));
    runInAction(() => (this.templates = templates));
    // Without a word from anybody, a file that says nothing is left as it is.
    if (stored && !templates.every((template, place) => template === stored[place])) await this.store((known) => known).catch(() => undefined);
  }

  /** Null where the file can't be read at all. */
  private async read(): Promise<Templates | null> {
    try {
      if (!(await platform.files.status(file))) return [];
      const list: unknown = JSON.parse(await platform.files.readText(file));
      if (!Array.isArray(list)) throw new TypeError('no list of templates');
      const templates = readList(list, SavedLabelTemplate.fromJson, '标签模板');
      this.isDamaged = templates.length < list.length;
      return templates;
    } catch (error) {
      debugLog(`❌ 初始化标签模板服务失败: ${String(error)}`);
      this.isDamaged = true;
      return null;
    }
  }

  private async store(edit: (templates: Templates) => Templates): Promise<void> {
    const before = this.templates;
    const changed = edit(before);
    runInAction(() => (this.templates = changed));
    try {
      await this.turns.take(() => this.write());
    } catch (error) {
      debugLog(`❌ 保存标签模板失败: ${String(error)}`);
      runInAction(() => {
        if (this.templates === changed) this.templates = before;
      });
      throw error;
    }
  }

  private async write(): Promise<void> {
    if (this.isDamaged && (await platform.files.status(file))) await platform.files.copy(file, keptFile);
    await platform.files.writeText(file, JSON.stringify(this.templates.map(SavedLabelTemplate.toJson)));
    this.isDamaged = false;
  }
}

let presetTypes: ReadonlyMap<string, LabelTemplateType> | undefined;

/** What a template is for. One whose beginnings nobody knows any more is for nothing. */
function typeOf({ presetId }: Pick<SavedLabelTemplate, 'presetId'>): LabelTemplateType {
  if (presetId.startsWith('custom_product')) return 'productLabel';
  if (presetId.startsWith('custom_shelf')) return 'shelfTag';
  if (presetId.startsWith('custom_online') || presetId.startsWith('online_order')) return 'onlineOrder';
  presetTypes ??= new Map(LabelTemplatePreset.getAllPresets().map(({ id, type }) => [id, type]));
  return presetTypes.get(presetId) ?? 'custom';
}

const isStandard = ({ presetId }: SavedLabelTemplate): boolean => Object.values<string>(standard).includes(presetId);

/** Those that are missing are added. */
function withBuiltIn(templates: Templates): Templates {
  const missing = LabelTemplatePreset.getAllPresets().filter(({ id, type }) => type !== 'custom' && !templates.some(({ presetId }) => presetId === id));
  return [...templates, ...missing.map((preset) => SavedLabelTemplate.fromPreset(preset)).map((template) => ({ ...template, isDefault: isStandard(template) }))];
}

/** Each kind has one that it is printed with. */
function withDefaults(templates: Templates): Templates {
  const chosen = Object.entries(standard).flatMap(([type, presetId]) => {
    const ofType = templates.filter((template) => typeOf(template) === type);
    return ofType.some(({ isDefault }) => isDefault) ? [] : (ofType.find((template) => template.presetId === presetId) ?? ofType[0] ?? []);
  });
  return chosen.length ? templates.map((template) => (chosen.includes(template) ? { ...template, isDefault: true } : template)) : templates;
}
