import { makeAutoObservable } from 'mobx';
import { S } from '../../l10n/localization-service';
import type { LabelTemplateType } from '../../models/label-template-preset';
import type { LabelElementType } from '../../models/label-template-model';
import type { LabelElementConfig, SavedLabelTemplate } from '../../models/saved-label-template';
import { LabelTemplateService } from '../../services/labels/label-template-service';
import { errorText } from '../../utils/error-text';
import { shared } from '../../utils/registry';
import { MessageBar } from '../shell/messages/message-bar';
import { alongSides, type Corner, moved, newElement, newField, pulled, type Travel } from './edit-element';

/** Pixels per millimetre. */
const [smallest, largest, zoomStep] = [2, 8, 0.5];

/** What is created: one of the built-in layouts, or an empty label of the shop's own size. */
export type NewTemplate = { name: string } & ({ presetId: string } | { width: number; height: number; type: LabelTemplateType });

/** These came with the first installations, under ids of their own. */
const builtIn = new Set(['product_40x30', 'product_60x40', 'shelf_50x30', 'shelf_75x38', 'shelf_95x38']);

/** One label template in hand. Each edit counts at once, for test prints too; it outlasts the program once it is saved. */
export class LabelEditor {
  isLoading = true;
  scale = largest;
  /** How the label is turned on its roll, in degrees; kept with the template once that is saved. */
  templateRotation = 0;
  private templateId: string | null = null;
  private selectedId: string | null = null;

  constructor() {
    makeAutoObservable(this, {}, { deep: false, autoBind: true });
  }

  async open(): Promise<void> {
    await this.store.initialize();
    this.choose(this.store.templates[0] ?? null);
    this.isLoading = false;
  }

  get template(): SavedLabelTemplate | null {
    return this.templateId === null ? null : this.store.getTemplateById(this.templateId);
  }

  get selected(): LabelElementConfig | null {
    return this.template?.elements.find(({ id }) => id === this.selectedId) ?? null;
  }

  choose(template: SavedLabelTemplate | null): void {
    this.templateId = template?.id ?? null;
    this.templateRotation = template?.rotation ?? 0;
    this.select(null);
  }

  select(element: LabelElementConfig | null): void {
    this.selectedId = element?.id ?? null;
  }

  zoom(steps: 1 | -1): void {
    this.scale = Math.min(largest, Math.max(smallest, this.scale + steps * zoomStep));
  }

  add(type: LabelElementType): void {
    this.append((id) => newElement(type, id));
  }

  addField(name: string): void {
    this.append((id, template) => newField(name, id, template));
  }

  /** Changes the selected element. */
  edit(changes: Partial<LabelElementConfig>): void {
    const { selected } = this;
    if (selected) this.replace((elements) => elements.map((element) => (element === selected ? { ...selected, ...changes } : element)));
  }

  /** Has the selected element lie as far from where it was taken hold of. */
  move(from: LabelElementConfig, travel: Travel): void {
    if (this.template && !from.isLocked) this.edit(moved(from, travel, this.template));
  }

  pull(from: LabelElementConfig, corner: Corner, travel: Travel): void {
    if (!from.isLocked) this.edit(pulled(from, corner, alongSides(travel, from.rotation)));
  }

  rotate(): void {
    if (this.selected) this.edit({ rotation: (this.selected.rotation + 90) % 360 });
  }

  /** Over the element that lies above it, or below the one under it. */
  moveLayer(step: 1 | -1): void {
    const { selected } = this;
    if (!selected) return;
    this.replace((elements) => {
      const place = elements.indexOf(selected) + step;
      return place < 0 || place >= elements.length ? elements : elements.filter((element) => element !== selected).toSpliced(place, 0, selected);
    });
  }

  remove(): void {
    const { selected } = this;
    if (selected) this.replace((elements) => elements.filter((element) => element !== selected));
  }

  turnLabel(): void {
    this.templateRotation = (this.templateRotation + 90) % 360;
  }

  async save(): Promise<void> {
    const { template, templateRotation: rotation } = this;
    if (!template) return;
    await this.attempt(async () => {
      await this.store.saveTemplate({ ...template, rotation });
      MessageBar.show(S('label_editor.template_saved'), { kind: 'success' });
    });
  }

  /** Answers whether it was created. */
  create(wanted: NewTemplate): Promise<boolean> {
    return this.attempt(async () => this.choose(await ('presetId' in wanted ? this.store.createFromPreset(wanted.presetId, wanted.name || undefined) : this.store.createCustomTemplate(wanted))));
  }

  async makeDefault({ id }: SavedLabelTemplate): Promise<void> {
    await this.attempt(() => this.store.setDefaultTemplate(id));
  }

  async copy({ id }: SavedLabelTemplate): Promise<void> {
    await this.attempt(async () => this.choose(await this.store.duplicateTemplate(id)));
  }

  async reset({ id }: SavedLabelTemplate): Promise<void> {
    await this.attempt(async () => {
      await this.store.resetTemplate(id);
      this.choose(this.store.getTemplateById(id));
    });
  }

  /** Some belong to every shop. */
  mayDelete({ id }: SavedLabelTemplate): boolean {
    return !builtIn.has(id);
  }

  async delete({ id }: SavedLabelTemplate): Promise<void> {
    await this.attempt(async () => {
      await this.store.deleteTemplate(id);
      this.choose(this.store.templates[0] ?? null);
    });
  }

  private get store(): LabelTemplateService {
    return shared(LabelTemplateService);
  }

  private append(make: (id: string, template: SavedLabelTemplate) => LabelElementConfig): void {
    const { template } = this;
    if (!template) return;
    let time = Date.now();
    while (template.elements.some(({ id }) => id === `element_${time}`)) time++;
    const element = make(`element_${time}`, template);
    this.replace((elements) => [...elements, element]);
    this.select(element);
  }

  private replace(change: (elements: readonly LabelElementConfig[]) => readonly LabelElementConfig[]): void {
    const { template } = this;
    if (template) this.store.change({ ...template, elements: change(template.elements) });
  }

  /** Where the store could not keep a change, all stays as it was. */
  private async attempt(work: () => Promise<void>): Promise<boolean> {
    try {
      await work();
      return true;
    } catch (error) {
      MessageBar.show(S('label_editor.not_saved', { reason: errorText(error) }), { kind: 'error', seconds: 6 });
      return false;
    }
  }
}
