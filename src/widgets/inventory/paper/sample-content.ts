/*
 * Supplies made-up content, in the shape that Sheet draws, for any document type. sampleContent
 * takes the heading from documentKinds, adds the one sample shop and spreads in one of three fixed
 * bodies: stocktake, loss, or trade for the remaining types. Nothing is computed or loaded, so the
 * figures are plain texts that do not follow from one another.
 */
import { documentKinds, type DocumentType } from '../../../services/inventory/document-kinds';
import { type SheetContent, tradeColumns } from './sheet-content';

/**
 * Leaves out what sampleContent adds itself, so a body cannot override the heading or the shop.
 */
type Content = Omit<SheetContent, 'name' | 'shop'>;

/**
 * Cells stand in the order of the columns. The last two are objects because a colour belongs to a
 * single cell, not to its column.
 */
const check: Content = {
  facts: [
    { label: '盘点单号', text: 'PD202501290001' },
    { label: '盘点日期', text: '2025-01-29' },
    { label: '盘点类型', text: '单品盘点' },
    { label: '操作员', text: '老板', isBelow: true },
    { label: '状态', text: '已完成', isBelow: true },
  ],
  columns: [
    { title: '商品名称', share: 2 },
    { title: '账面', share: 1, isFigure: true },
    { title: '实盘', share: 1, isFigure: true },
    { title: '盈亏', share: 1, isFigure: true },
    { title: '金额', share: 1, isFigure: true },
  ],
  rows: [
    ['蒙牛纯牛奶', '100', '98', { text: '-2', color: 'loss' }, { text: '-¥96', color: 'loss' }],
    ['德芙巧克力', '50', '52', { text: '+2', color: 'gain' }, { text: '+¥44', color: 'gain' }],
  ],
  total: { label: '盈亏金额', text: '-¥23.50', color: 'loss' },
};

const loss: Content = {
  facts: [
    { label: '报损单号', text: 'BS202501290001' },
    { label: '报损日期', text: '2025-01-29' },
    { label: '操作员', text: '老板' },
    { label: '报损原因', text: '商品过期损坏', isBelow: true },
  ],
  columns: [
    { title: '商品名称', share: 3 },
    { title: '数量', share: 1, isFigure: true },
    { title: '单价', share: 1, isFigure: true },
    { title: '金额', share: 1, isFigure: true },
  ],
  rows: [
    ['蒙牛纯牛奶', '5', '¥48.00', { text: '¥240.00', color: 'loss' }],
    ['德芙巧克力', '3', '¥22.00', { text: '¥66.00', color: 'loss' }],
  ],
  total: { label: '报损金额', text: '¥368.00', color: 'total' },
};

/**
 * Its columns come from tradeColumns, so the cells must keep that order: name, unit, quantity,
 * price, amount.
 */
const trade: Content = {
  facts: [
    { label: '单据号', text: 'WS202501290001' },
    { label: '日期', text: '2025-01-29' },
    { label: '客户/供应商', text: '示例客户', isBelow: true },
    { label: '状态', text: '待付款' },
  ],
  columns: tradeColumns,
  rows: [
    ['蒙牛纯牛奶', '箱', '20', '¥48.00', '¥960.00'],
    ['德芙巧克力', '盒', '5', '¥22.00', '¥110.00'],
  ],
  total: { label: '合计金额', text: '¥340.00', color: 'total' },
};

/**
 * Sheet prints the address in the header, but the city in the frame and the footer.
 */
const shop = { name: 'tamsu生鲜超市', phone: '138****8888', address: '河南省郑州市科技市场', city: '河南省郑州市' };

/** A document that nobody wrote, beside the template that is being changed. */
export const sampleContent = (type: DocumentType): SheetContent => ({ name: documentKinds[type].name, shop, ...(type === 'inventory_check' ? check : type === 'inventory_loss' ? loss : trade) });
