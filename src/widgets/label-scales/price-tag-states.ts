import { makeAutoObservable, observable, observableRef, type ObservableMap, runInAction } from 'mobx';
import { S, textOf } from '../../l10n/localization-service';
import { ElectronicPriceTagConfig, priceTagFields } from '../../models/electronic-price-tag';
import { ElectronicPriceTagService, type EslSyncResult } from '../../services/label-scales/electronic-price-tag-service';
import { PriceTagServers } from '../../services/label-scales/price-tag-servers';
import { shared } from '../../utils/registry';
import { Latest } from '../kit/latest';
import type { FillState, LinkState } from './scale-states';

/** The shelf-label servers, what is known of each by its id, and the one that is being entered or edited. */
export class PriceTagStates {
  readonly list = new Latest<readonly ElectronicPriceTagConfig[]>(true);
  readonly links: ObservableMap<string, LinkState> = observable.map({}, { deep: false });
  readonly fills: ObservableMap<string, FillState> = observable.map({}, { deep: false });
  isFilling = false;
  draft = ElectronicPriceTagConfig.create();

  constructor() {
    makeAutoObservable(this, { list: false, links: false, fills: false, draft: observableRef }, { deep: false, autoBind: true });
  }

  get servers(): readonly ElectronicPriceTagConfig[] {
    return this.list.answer ?? [];
  }

  get isNew(): boolean {
    return !this.servers.some(({ id }) => id === this.draft.id);
  }

  load(): Promise<void> {
    return this.list.ask(() => shared(PriceTagServers).load());
  }

  edit(server: ElectronicPriceTagConfig): void {
    this.draft = server;
  }

  reset(): void {
    this.draft = ElectronicPriceTagConfig.create();
  }

  /** What a field of the brand holds, typed or usual. */
  valueOf(key: string): string {
    const { brand, extra } = this.draft;
    return extra[key] ?? priceTagFields(brand).find((field) => field.key === key)?.defaultValue ?? '';
  }

  setValue(key: string, value: string): void {
    this.draft = { ...this.draft, extra: { ...this.draft.extra, [key]: value } };
  }

  /** Why the draft cannot be saved yet, and the field that is asked for. */
  get fault(): { field: string; message: string } | null {
    const { brand, name } = this.draft;
    const missing = priceTagFields(brand).find(({ key, required }) => required && !this.valueOf(key).trim());
    if (missing) return { field: missing.key, message: S('label_scales.fill_in', { name: textOf(missing.label) }) };
    return name.trim() ? null : { field: 'name', message: S('label_scales.name_missing') };
  }

  /** One that was deleted meanwhile is new again. */
  async save(): Promise<void> {
    const { id, name, brand } = this.draft;
    const extra = Object.fromEntries(priceTagFields(brand).map(({ key }) => [key, this.valueOf(key).trim()]));
    const saved = { id, name: name.trim(), brand, extra };
    await this.store((servers) => (servers.some((server) => server.id === id) ? servers.map((server) => (server.id === id ? saved : server)) : [...servers, saved]));
    this.reset();
  }

  remove(id: string): Promise<void> {
    return this.store((servers) => servers.filter((server) => server.id !== id));
  }

  /** Answers why there is no connection; nothing where there is one. Once at a time for each. */
  async test(server: ElectronicPriceTagConfig): Promise<string | null | undefined> {
    if (this.links.get(server.id) === 'checking') return undefined;
    this.links.set(server.id, 'checking');
    const { success, message } = await shared(ElectronicPriceTagService).testConnection(server);
    runInAction(() => this.links.set(server.id, success ? 'online' : 'offline'));
    return success ? null : (message ?? S('common.unknown'));
  }

  /** Every product to one server; the others wait for it. Answers how it went; nothing where another has its turn. */
  async fill(server: ElectronicPriceTagConfig): Promise<EslSyncResult | undefined> {
    if (this.isFilling) return undefined;
    const { id } = server;
    this.isFilling = true;
    this.fills.set(id, { kind: 'running', text: S('settings.barcode_scale_syncing') });
    const result = await shared(ElectronicPriceTagService).syncProducts(server);
    const { success, sent, total, batches, message } = result;
    runInAction(() => {
      this.isFilling = false;
      const text = success ? S('label_scales.tags_synced', { sent, total, batches }) : S('label_scales.tags_failed', { error: message ?? S('common.unknown') });
      this.fills.set(id, { kind: success ? 'done' : 'failed', text });
    });
    return result;
  }

  private async store(change: (servers: readonly ElectronicPriceTagConfig[]) => readonly ElectronicPriceTagConfig[]): Promise<void> {
    await this.list.ask(() => shared(PriceTagServers).change(change));
    if (this.list.error) throw this.list.error;
  }
}
