/*
 * Holds one print template while it is edited, as MobX state. load or reset puts a template in
 * place through show, set and typeMargin replace parts of it, and save sends the whole to the
 * server. Until there is a template, set does nothing and save answers false. The two flags keep
 * loads and saves from overlapping themselves.
 */
import { makeAutoObservable, observableRef, runInAction } from 'mobx';
import type { DocumentType } from '../../../services/inventory/document-kinds';
import { defaultTemplate, InventoryPrintService, type InventoryPrintTemplateModel, type PaperLayout } from '../../../services/inventory/print-templates';
import { shared } from '../../../utils/registry';
import { typedNumber } from '../../kit/typed-number';

export const margins = ['marginTop', 'marginBottom', 'marginLeft', 'marginRight'] as const;
export type Margin = (typeof margins)[number];

/** A template while it is changed. Nothing is saved before it is known what the shop has: that would be lost. */
export class TemplateDraft {
  /**
   * Null before the first load and after a failed one. It is observed by reference, so a change
   * must put a new object here; altering it in place would update no view.
   */
  template: InventoryPrintTemplateModel | null = null;
  /** The margins as they were typed. */
  typed: Readonly<Record<Margin, string>> | null = null;
  error: unknown = null;
  isLoading = false;
  isSaving = false;

  constructor(readonly type: DocumentType) {
    // autoBind lets methods be passed on as handlers without losing this.
    makeAutoObservable(this, { type: false, template: observableRef, typed: observableRef, error: observableRef }, { deep: false, autoBind: true });
  }

  get canSave(): boolean {
    return this.template !== null && !this.isLoading && !this.isSaving;
  }

  /**
   * A call during a running load returns at once and does not wait for it.
   */
  async load(): Promise<void> {
    if (this.isLoading) return;
    this.isLoading = true;
    this.error = null;
    try {
      this.show(await shared(InventoryPrintService).loadTemplate(this.type));
    } catch (error) {
      // Dropping the template is what makes canSave false after a failure. Code after an await is
      // outside the action, hence runInAction.
      runInAction(() => Object.assign(this, { template: null, error }));
    } finally {
      runInAction(() => (this.isLoading = false));
    }
  }

  /**
   * Changes the draft alone; the server learns of it with the next save.
   */
  reset(): void {
    this.show(defaultTemplate(this.type));
  }

  /**
   * Copies the template and the one section, and keeps the section's other values.
   */
  set<Section extends keyof PaperLayout>(section: Section, changes: Partial<PaperLayout[Section]>): void {
    if (this.template) this.template = { ...this.template, [section]: { ...this.template[section], ...changes } };
  }

  /** What is no number leaves the margin as it was. */
  typeMargin(margin: Margin, text: string): void {
    // The text is kept even when it is no number, so the field shows what was typed while the
    // margin stays.
    this.typed = { ...this.typed!, [margin]: text };
    const value = typedNumber(text);
    if (value !== null && !Number.isNaN(value)) this.set('paper', { [margin]: value });
  }

  /** Whether the server has it. */
  async save(): Promise<boolean> {
    // Also stops a second save while one is running, without a request.
    if (!this.template || !this.canSave) return false;
    this.isSaving = true;
    try {
      // The await matters: without it, finally would clear isSaving before the server had
      // answered.
      return await shared(InventoryPrintService).saveTemplate(this.template);
    } finally {
      runInAction(() => (this.isSaving = false));
    }
  }

  /**
   * Rebuilds the typed margins from the template, so that the fields and the numbers agree again.
   */
  private show(template: InventoryPrintTemplateModel): void {
    this.template = template;
    this.error = null;
    this.typed = Object.fromEntries(margins.map((margin) => [margin, String(template.paper[margin])])) as Record<Margin, string>;
  }
}
