import { makeAutoObservable, observableRef } from 'mobx';
import { exactText } from '../../models/read-exactly';
import type { JsonRecord } from '../../models/read-json';
import { ReceiptTemplateFactory } from '../../models/receipt-template-factory';
import { ReceiptTemplateModel } from '../../models/receipt-template-model';
import { platform } from '../../platform';
import { folders } from '../../platform/files';
import { debugLog } from '../../utils/debug-logger';
import { objectOf } from '../../utils/json';
import { Turns } from '../../utils/turns';

const folder = `${folders.documents}/data`;
const file = `${folder}/receipt_templates.json`;
/** What a damaged file held, for whoever wants to save something of it. */
const keptFile = `${folder}/receipt_templates.damaged.json`;

const defaultId = 'default_a';

interface Store {
  templates: readonly ReceiptTemplateModel[];
  currentTemplateId: string | null;
}

/** The layouts of the shop's receipts, and which of them is in use. A change counts once it is stored; one that can't be stored throws. */
export class ReceiptTemplateService {
  private store: Store = { templates: [], currentTemplateId: null };
  /** What could not be read of the file. */
  private damage: string | null = null;
  /** A receipt that reads the file must not bring back what was there before a change. */
  private readonly turns = new Turns();

  constructor() {
    makeAutoObservable<this, 'store' | 'damage' | 'turns'>(this, { store: observableRef, damage: false, turns: false }, { deep: false, autoBind: true });
  }

  /** Reads the file anew: every receipt follows what it holds by then. */
  initialize(): Promise<void> {
    return this.turns.take(() => this.load());
  }

  getAllTemplates(): readonly ReceiptTemplateModel[] {
    return this.store.templates;
  }

  getCurrentTemplate(): ReceiptTemplateModel | null {
    const { templates, currentTemplateId } = this.store;
    return templates.find(({ id }) => id === currentTemplateId) ?? null;
  }

  setCurrentTemplate(id: string): Promise<void> {
    return this.change((store) => ({ ...store, currentTemplateId: id }));
  }

  /** Begins as the fullest of the built-in ones. */
  addCustomTemplate(name: string): Promise<void> {
    return this.change((store) => ({ ...store, templates: [...store.templates, ReceiptTemplateFactory.createCustomTemplate(freeId(store), name)] }));
  }

  updateTemplate(template: ReceiptTemplateModel): Promise<void> {
    return this.change((store) => {
      const place = store.templates.findIndex(({ id }) => id === template.id);
      return place < 0 ? store : { ...store, templates: store.templates.with(place, template) };
    });
  }

  /** False for the one that every shop keeps. */
  async deleteTemplate(id: string): Promise<boolean> {
    const template = this.store.templates.find((template) => template.id === id);
    if (!template) throw new Error(`no receipt template ${id}`);
    if (template.isDefault) return false;
    await this.change(({ templates, currentTemplateId }) => ({
      templates: templates.filter((template) => template.id !== id),
      currentTemplateId: currentTemplateId === id ? defaultId : currentTemplateId,
    }));
    return true;
  }

  private change(edit: (store: Store) => Store): Promise<void> {
    return this.turns.take(async () => {
      const changed = edit(this.store);
      if (changed !== this.store) await this.save(changed);
    });
  }

  private async load(): Promise<void> {
    const known = this.damage;
    this.damage = null;
    try {
      if (await platform.files.status(file)) this.read(JSON.parse(await platform.files.readText(file)));
      else await this.save(defaults());
    } catch (error) {
      this.damage = String(error);
      this.store = defaults();
    }
    // Each receipt reads the file: one word about it is enough.
    if (this.damage && this.damage !== known) debugLog(`❌ 加载小票模板失败: ${this.damage}`);
  }

  /** A template that can't be read costs only itself. */
  private read(content: unknown): void {
    const { templates, currentTemplateId = null } = objectOf(content) ?? {};
    if (!Array.isArray(templates)) throw new TypeError('no list of templates');
    const readable = (templates as JsonRecord[]).flatMap((template) => this.readTemplate(template) ?? []);
    if (templates.length > 0 && readable.length === 0) throw new TypeError('no template can be read');
    const current = exactText({ currentTemplateId }, 'currentTemplateId');
    const isLost = this.damage !== null && !readable.some(({ id }) => id === current);
    this.store = { templates: readable, currentTemplateId: isLost ? defaultId : current };
  }

  private readTemplate(json: JsonRecord): ReceiptTemplateModel | null {
    try {
      return ReceiptTemplateModel.fromJson(json);
    } catch (error) {
      this.damage = String(error);
      return null;
    }
  }

  private async save(store: Store): Promise<void> {
    if (this.damage && (await platform.files.status(file))) await platform.files.copy(file, keptFile);
    await platform.files.writeText(file, JSON.stringify({ templates: store.templates.map(ReceiptTemplateModel.toJson), currentTemplateId: store.currentTemplateId }));
    this.damage = null;
    this.store = store;
  }
}

const defaults = (): Store => ({ templates: ReceiptTemplateFactory.getDefaultTemplates(), currentTemplateId: defaultId });

/** Two that are added in the same moment get two numbers. */
function freeId({ templates }: Store): string {
  let number = Date.now();
  while (templates.some(({ id }) => id === `custom_${number}`)) number++;
  return `custom_${number}`;
}
