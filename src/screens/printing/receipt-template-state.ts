/*
 * Holds one receipt template while it is edited, and carries it between the template store, the
 * test printer and the message bar. `open` takes the store's current template as `draft`; `select`
 * and `change` then touch only that draft, and `save` and `apply` write it back. Adding, removing,
 * saving and applying run through `attempt`, which turns an exception into a message and leaves
 * the draft as it is. `testPrint` goes past the store and hands the draft straight to the printer
 * service.
 */
import { makeAutoObservable, observableRef } from 'mobx';
import type { ReceiptElement, ReceiptFieldConfig, ReceiptTemplateModel } from '../../models/receipt-template-model';
import { S } from '../../l10n/localization-service';
import { defaultShopName } from '../../services/printing/checkout-receipt';
import { ESCPOSReceiptPrinter } from '../../services/printing/escpos-receipt-printer';
import { PrinterConfigService } from '../../services/printing/printer-config-service';
import { ReceiptTemplateService } from '../../services/printing/receipt-template-service';
import { StorageService } from '../../services/session/storage-service';
import { errorText } from '../../utils/error-text';
import { shared } from '../../utils/registry';
import { MessageBar } from '../../widgets/shell/messages/message-bar';

export class ReceiptTemplateState {
  /** The template in hand, as it is being changed; the store has it once it is saved or applied. */
  draft: ReceiptTemplateModel | null = null;
  shopName = defaultShopName;
  private readonly store = shared(ReceiptTemplateService);

  constructor() {
    // `draft` is observed by reference only, so a change inside it goes unnoticed: it has to be
    // replaced by a new object. `autoBind` lets `this.selectCurrent` be handed to `then` without
    // losing `this`.
    makeAutoObservable<this, 'store'>(this, { draft: observableRef, store: false }, { deep: false, autoBind: true });
  }

  open(): void {
    void this.store.initialize().then(this.selectCurrent);
    // An empty or absent name keeps the one already set, and so does a failed read.
    void shared(StorageService).getSetting('merchant_name').then((name) => (this.shopName = name || this.shopName), () => undefined);
  }

  get isInUse(): boolean {
    // Goes by id alone, so unsaved changes to the draft make no difference. With neither a draft
    // nor a current template both sides are undefined, and the answer is true.
    return this.draft?.id === this.store.getCurrentTemplate()?.id;
  }

  /** What was changed on the former one and not saved is dropped. */
  select(template: ReceiptTemplateModel | null): void {
    this.draft = template;
  }

  change(name: ReceiptElement, change: Partial<ReceiptFieldConfig>): void {
    // Copies the template and the one element, so that observers see a new `draft`. An element {
    // a: 1, b: 2 } changed by { b: 3 } becomes { a: 1, b: 3 }; the other elements keep their
    // objects.
    if (this.draft) this.draft = { ...this.draft, [name]: { ...this.draft[name], ...change } };
  }

  async add(name: string): Promise<void> {
    await this.attempt(async () => {
      await this.store.addCustomTemplate(name);
      // Relies on the store listing a newly added template last.
      this.select(this.store.getAllTemplates().at(-1)!);
    });
  }

  async remove({ id }: ReceiptTemplateModel): Promise<void> {
    await this.attempt(async () => {
      // A false answer means that nothing was deleted: the draft stays and only a warning is
      // shown.
      if (!(await this.store.deleteTemplate(id))) return MessageBar.show(S('printing.template_stays'), { kind: 'warning', seconds: 4 });
      this.selectCurrent();
      MessageBar.show(S('printing.template_deleted'), { kind: 'success', seconds: 4 });
    });
  }

  async save(): Promise<void> {
    const { draft } = this;
    if (!draft) return;
    await this.attempt(async () => {
      await this.store.updateTemplate(draft);
      MessageBar.show(S('printing.template_saved'), { kind: 'success', seconds: 4 });
    });
  }

  async apply(): Promise<void> {
    // Taken once, before any waiting: a draft that is changed or swapped meanwhile can't mix its
    // id or name into this run.
    const { draft } = this;
    if (!draft) return;
    await this.attempt(async () => {
      // Stored before it is made current: if storing fails, the exception skips the next step and
      // the former template stays in use.
      await this.store.updateTemplate(draft);
      await this.store.setCurrentTemplate(draft.id);
      MessageBar.show(S('printing.template_applied', { name: draft.name }), { kind: 'success', seconds: 4 });
    });
  }

  /** Prints what is in hand, saved or not. */
  async testPrint(): Promise<void> {
    if (!this.draft) return;
    const printer = shared(PrinterConfigService).getDefaultConfig();
    if (!printer) return MessageBar.show(S('printing.test_no_printer'), { kind: 'error', seconds: 3 });
    if (!printer.isEnabled) return MessageBar.show(S('printing.test_printer_off'), { kind: 'warning', seconds: 3 });
    MessageBar.show(S('printing.test_running', { name: printer.name }), { seconds: 2 });
    // Nothing is awaited between the check at the top and this call, so the draft is still the one
    // that was checked.
    const isPrinted = await shared(ESCPOSReceiptPrinter).printTemplateTestReceipt(printer, this.draft);
    if (isPrinted) MessageBar.show(S('printing.test_printed'), { kind: 'success', seconds: 3 });
    else MessageBar.show(S('printing.test_failed'), { kind: 'error', seconds: 3 });
  }

  private selectCurrent(): void {
    this.select(this.store.getCurrentTemplate());
  }

  /** What could not be stored stays on screen, to be tried again. */
  private async attempt(work: () => Promise<void>): Promise<void> {
    try {
      // The `await` is needed: without it a rejected promise would leave this method uncaught.
      await work();
    } catch (error) {
      MessageBar.show(S('printing.template_not_saved', { reason: errorText(error) }), { kind: 'error', seconds: 6 });
    }
  }
}
