import { S } from '../../l10n/localization-service';
import { exactFlag, exactInteger, exactNumber, exactText } from '../../models/read-exactly';
import type { JsonRecord } from '../../models/read-json';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';
import { objectOf, parseJson } from '../../utils/json';
import { shared } from '../../utils/registry';
import { StorageService } from '../session/storage-service';
import { callServer, type ServerAnswer, type ServerRequest } from '../sync/server-client';
import { documentKinds, type DocumentType } from './document-kinds';

/** `left`, `center` or `right`; whatever else the server sends stands in the middle. */
export type PaperAlign = string;

/** Margins are in millimetres. */
export interface PaperSettings {
  /** `A4`, `A5` or `80mm`, a roll. */
  readonly size: string;
  readonly marginTop: number;
  readonly marginBottom: number;
  readonly marginLeft: number;
  readonly marginRight: number;
}

/** Font sizes are in pixels. */
export interface TitleSettings {
  readonly text: string;
  readonly fontSize: number;
  readonly align: PaperAlign;
}

export interface HeaderSettings {
  readonly showMerchantInfo: boolean;
  readonly align: PaperAlign;
  readonly customText: string;
}

export interface OrderInfoSettings {
  readonly showMerchantInfo: boolean;
  /** `horizontal`: side by side; anything else: one below the other. */
  readonly layout: string;
}

export interface TableSettings {
  readonly fontSize: number;
  /** In percent of the paper between its margins. */
  readonly width: number;
  readonly showBorder: boolean;
  readonly showUnit: boolean;
}

export interface FooterSettings {
  readonly showMerchant: boolean;
  readonly showPrintTime: boolean;
  readonly align: PaperAlign;
  readonly showShipper: boolean;
  readonly showReceiver: boolean;
  readonly customText1: string;
  readonly customText2: string;
  readonly customText3: string;
}

/** What a template says of each part of the paper, in the names of the server. */
export interface PaperLayout {
  readonly paper: PaperSettings;
  readonly title: TitleSettings;
  readonly header: HeaderSettings;
  readonly orderInfo: OrderInfoSettings;
  readonly table: TableSettings;
  readonly footer: FooterSettings;
}

/** How a shop prints one kind of document; the server keeps one for each. */
export interface InventoryPrintTemplateModel extends PaperLayout {
  readonly templateType: DocumentType;
  readonly templateName: string;
}

const usual: PaperLayout = {
  paper: { size: 'A4', marginTop: 10, marginBottom: 10, marginLeft: 10, marginRight: 10 },
  title: { text: '单据', fontSize: 28, align: 'center' },
  header: { showMerchantInfo: true, align: 'center', customText: '' },
  orderInfo: { showMerchantInfo: false, layout: 'horizontal' },
  table: { fontSize: 14, width: 100, showBorder: true, showUnit: true },
  footer: { showMerchant: true, showPrintTime: true, align: 'right', showShipper: false, showReceiver: false, customText1: '', customText2: '', customText3: '' },
};

/** Where the shop has none of its own. */
export const defaultTemplate = (type: DocumentType): InventoryPrintTemplateModel => ({
  ...usual, templateType: type, templateName: documentKinds[type].name, title: { ...usual.title, text: documentKinds[type].name },
});

/** Throws where something is of another kind than it should be. */
function readTemplate(type: DocumentType, stored: JsonRecord): InventoryPrintTemplateModel {
  const content = typeof stored.template_content === 'string' ? (parseJson(stored.template_content) ?? {}) : stored.template_content;
  const sections = sectionOf(content, 'template_content');
  const layout = Object.entries(usual).map(([name, settings]) => [name, readSettings(settings as object, sectionOf(sections[name], name))]);
  return { ...(Object.fromEntries(layout) as PaperLayout), templateType: type, templateName: exactText(stored, 'template_name') ?? usual.title.text };
}

function sectionOf(value: unknown, name: string): JsonRecord {
  const section = objectOf(value ?? {});
  if (!section) throw new TypeError(`${name}: ${JSON.stringify(value)}`);
  return section;
}

const readSettings = (settings: object, stored: JsonRecord): object =>
  Object.fromEntries(Object.entries(settings).map(([name, value]) => [name, readerOf(name, value)(stored, name) ?? value]));

function readerOf(name: string, value: unknown): (record: JsonRecord, name: string) => unknown {
  if (typeof value === 'string') return exactText;
  if (typeof value === 'boolean') return exactFlag;
  return name.startsWith('margin') ? exactNumber : exactInteger;
}

const patience = 10_000;

const ask = (action: string, request: Partial<ServerRequest>): Promise<ServerAnswer> =>
  callServer({ path: '/backend/merchant-backend/api/print-template-api.php', timeouts: { connect: patience, send: patience, receive: patience }, ...request, query: { action, ...request.query } });

/** Some of this server's refusals are failures of its own: nobody knows then whether there is a template. */
const isMissing = ({ verdict, body: { code } }: ServerAnswer): boolean => verdict === 'refused' && !(Number(code) >= 500 || code === 401 || code === 403);

/** The templates of the shop that is logged in. */
export class InventoryPrintService {
  /** By merchant and type. */
  private readonly known = new Map<string, InventoryPrintTemplateModel>();

  /** For paper, which never waits for a server that does not answer: it then takes the usual one. */
  async getTemplate(type: DocumentType): Promise<InventoryPrintTemplateModel> {
    const known = this.known.get(await keyOf(type));
    if (known) return known;
    try {
      return await this.loadTemplate(type);
    } catch (error) {
      debugLog(`⚠️ 获取打印模板失败: ${errorText(error)}`);
      return defaultTemplate(type);
    }
  }

  /** For whoever changes it: as the server has it now, the usual one only where it has none. Throws where that is not known. */
  async loadTemplate(type: DocumentType): Promise<InventoryPrintTemplateModel> {
    const key = await keyOf(type);
    const answer = await ask('getTemplate', { query: { template_type: type } });
    if (answer.verdict !== 'accepted' && !isMissing(answer)) throw new Error(answer.message || S('common.load_failed'));
    const stored = answer.verdict === 'accepted' ? (answer.body.data ?? null) : null;
    if (stored === null) return defaultTemplate(type);
    const template = readTemplate(type, sectionOf(stored, 'data'));
    this.known.set(key, template);
    return template;
  }

  /** In place of the one that the server has. */
  async saveTemplate(template: InventoryPrintTemplateModel): Promise<boolean> {
    const { templateType, templateName, paper, title, header, orderInfo, table, footer } = template;
    const key = await keyOf(templateType);
    const body = { template_type: templateType, template_name: templateName, template_content: JSON.stringify({ paper, title, header, orderInfo, table, footer }) };
    const { verdict, message } = await ask('saveTemplate', { method: 'POST', body });
    if (verdict === 'accepted') this.known.set(key, template);
    else debugLog(`⚠️ 保存打印模板失败: ${message}`);
    // Without an answer it may have been stored all the same.
    if (verdict === 'unclear') this.known.delete(key);
    return verdict === 'accepted';
  }
}

const keyOf = async (type: DocumentType): Promise<string> => `${await shared(StorageService).getMerchantId()} ${type}`;
