/*
 * Turns a print task from outside into a job that prints its labels one after another. The fields
 * of product labels are read as soon as the task arrives, but printer and template are looked up
 * when the job runs, so a retry goes by the settings of that moment. A run answers null when
 * nothing is left, else a smaller job with the labels that failed, which the caller keeps for
 * another try.
 */
import type { LabelElement, LabelTemplateModel } from '../../../models/label-template-model';
import { real, text } from '../../../models/read-json';
import { debugLog } from '../../../utils/debug-logger';
import { type JsonObject, objectOf, objectsOf } from '../../../utils/json';
import { shared } from '../../../utils/registry';
import { PrinterConfigService } from '../../printing/printer-config-service';
import { shopName } from '../../printing/shop-name';
import type { LabelFields } from '../label-data';
import { LabelPrintHelper, type LabelPrintResult, labelRow } from '../label-print-helper';
import { LabelTemplateService } from '../label-template-service';
import type { PrintJob, RemotePrintTask } from './remote-print-service';

/** Nobody means more than that, whatever a message says. */
const mostLabels = 999;

const onlineSources = new Set(['miniprogram', 'miniprogram_order']);

/** The labels of a job from outside. */
export function labelsOf(task: RemotePrintTask): PrintJob {
  const { data, copies, eventType } = task;
  // A shelf tag is a single label, whatever number of copies was asked for.
  if (eventType === 'print:shelf_label') return printEach([() => printShelfTag(objectOf(data.data) ?? data)]);
  const items = objectsOf(data.items);
  // With items, their quantities decide the number of labels and the copies are ignored. Without
  // any, the message itself is the product, printed as often as copies says; zero or less gives no
  // label.
  const labels = items.length ? items.flatMap((item) => unitsOf(item, orderFields(data))) : Array.from({ length: Math.min(copies, mostLabels) }, () => itemFields(data));
  return printEach(labels.map((fields) => () => printLabel(task, fields)));
}

/** One that fails does not keep the others back, and is what is left to print. A shop without such a printer wants none. */
const printEach =
  (labels: readonly (() => Promise<LabelPrintResult>)[]): PrintJob =>
  async () => {
    const printer = shared(PrinterConfigService).getLabelPrinterConfig();
    // Null means that nothing is left, so the labels are dropped here and not kept for a retry.
    if (!printer?.isEnabled || printer.connectionMode === 'disabled') return null;
    const missing: typeof labels[number][] = [];
    const reasons = new Set<string>();
    const inRow = labelRow();
    for (const label of labels) {
      const result = await inRow(label);
      if (result.success) continue;
      // The function itself is kept, with its fields bound, so a retry prints the same label, such
      // as 2/2, and does not count anew.
      missing.push(label);
      reasons.add(result.message);
    }
    if (!missing.length) return null;
    debugLog(`⚠️ [远程打印] ${missing.length} 张标签打印失败: ${[...reasons].join('; ')}`);
    // The new job holds the failed labels alone, and it looks at the printer again when it runs.
    return printEach(missing);
  };

async function printShelfTag(data: JsonObject): Promise<LabelPrintResult> {
  await shared(LabelPrintHelper).initialize();
  const storeName = text(data.storeName) ?? (await shopName());
  // itemNames tries product_name first, but on a shelf tag productName is to win, so it is put in
  // that place. Only these five fields are taken; the defaults of the others, such as quantity
  // '1', stay off the tag.
  const { productName, barcode, price, unit } = itemFields({ ...data, product_name: data.productName ?? data.product_name });
  const fields = { productName, barcode, price, unit, storeName } as LabelFields;
  return shared(LabelPrintHelper).printProductLabel(fields, { templateId: shared(LabelTemplateService).getDefaultTemplate('shelfTag')?.id });
}

async function printLabel({ source, data, templateId }: RemotePrintTask, fields: LabelFields): Promise<LabelPrintResult> {
  const helper = shared(LabelPrintHelper);
  await helper.initialize();
  const templates = shared(LabelTemplateService);
  // Either source will do: a task from 'group_buy_order' whose data says 'miniprogram' still
  // counts as online.
  const isOnline = [source, text(data.source)].some((name) => onlineSources.has(name ?? ''));
  // For an online order the templateId of the task is not looked at.
  const chosen = isOnline ? templates.getDefaultTemplate('onlineOrder') : templateId && templates.getTemplateById(templateId);
  // An id that is null, empty or unknown ends here too, as does an online order without a default
  // template of its own.
  const template = chosen || templates.getDefaultTemplate('productLabel');
  return template ? helper.printProductLabel(fields, { templateId: template.id }) : helper.printLayout(isOnline ? orderLayout : productLayout(data), fields, { isWritten: true });
}

/** Each piece of a line gets a label that says which of them it is; what is weighed is one piece at least. */
function unitsOf(item: JsonObject, order: LabelFields): LabelFields[] {
  const quantity = real(item.quantity) ?? 1;
  // 2.7 gives 2 labels, 0.5 gives 1, zero or less gives none; a missing quantity has become 1
  // above.
  const count = quantity > 0 ? Math.min(Math.max(1, Math.trunc(quantity)), mostLabels) : 0;
  return Array.from({ length: count }, (_, index) => {
    const place = `${index + 1}/${count}`;
    // The place must come last, since it replaces the quantity that itemFields has read: the first
    // of two pieces says 1/2 in both fields.
    return { ...itemFields(item), ...order, printIndex: place, quantity: place };
  });
}

/** Under which names the server sends what a label can say, and what stands there otherwise. */
const itemNames: Readonly<Record<string, readonly [names: string, otherwise: string]>> = {
  productName: ['product_name productName', ''],
  barcode: ['barcode', ''],
  price: ['price', '0'],
  quantity: ['quantity', '1'],
  unit: ['unit', '个'],
  subtotal: ['subtotal total', '0'],
  weight: ['weight', ''],
  spec: ['spec specification', ''],
  origin: ['origin place_of_origin', ''],
  productionDate: ['production_date productionDate', ''],
  shelfLife: ['shelf_life shelfLife', ''],
};

const orderNames: typeof itemNames = {
  orderNo: ['order_no', ''],
  memberName: ['member_name', ''],
  memberPhone: ['member_phone', ''],
  orderTime: ['order_time', ''],
  orderSource: ['order_source', '商城订单'],
  deliveryType: ['delivery_type', ''],
  contactName: ['contact_name', ''],
  contactPhone: ['contact_phone', ''],
  contactAddress: ['contact_address', ''],
  pickupCode: ['pickup_code', ''],
};

/**
 * The names are tried from left to right and the first value that can be read as text wins. An
 * item with only total '8' gets subtotal '8'; with neither name it gets '0'.
 */
const read = (data: JsonObject, fields: typeof itemNames): Record<string, string> =>
  Object.fromEntries(Object.entries(fields).map(([field, [names, otherwise]]) => [field, names.split(' ').map((name) => text(data[name])).find((value) => value !== null) ?? otherwise]));

const itemFields = (item: JsonObject): LabelFields => read(item, itemNames);

function orderFields(order: JsonObject): LabelFields {
  const fields = read(order, orderNames);
  // Empty parts are left out, so a lone name or phone number has no stray space beside it.
  return { ...fields, receiverInfo: [fields.contactName, fields.contactPhone].filter(Boolean).join(' ') };
}

/** A line of text, at its place in millimetres. */
const line = (y: number, content: string, fontSize: number, bold = false): LabelElement => ({ type: 'text', x: 2, y, width: 0, height: 0, rotation: 0, text: content, fontSize, bold });

/** For whoever has deleted every template. */
function productLayout(data: JsonObject): LabelTemplateModel {
  const width = real(data.labelWidth) ?? 40;
  // Starting at 2 mm and 4 mm narrower than the label, the code keeps 2 mm free on both sides: 36
  // mm wide on a label of 40.
  const code: LabelElement = { type: 'barcode', x: 2, y: 18, width: width - 4, height: 5, rotation: 0, text: '{{barcode}}', showText: true };
  return { width, height: real(data.labelHeight) ?? 30, gap: real(data.labelGap) ?? 2, elements: [line(2, '{{productName}}', 24, true), line(10, '¥{{price}}', 20), code] };
}

const orderLayout: LabelTemplateModel = {
  width: 40,
  height: 30,
  gap: 2,
  elements: [
    line(1, '【商城订单】', 9, true),
    line(5, '{{productName}}', 11, true),
    line(10, '取货码:{{pickupCode}}', 11, true),
    line(16, '{{printIndex}} ¥{{price}}/{{unit}}', 9),
    line(22, '{{orderNo}}', 8),
  ],
};
