import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { Dropdown } from '../../kit/dropdown';
import { Field, TextField } from '../../kit/fields';
import { type LineColumn, LineField } from '../../kit/line-table';
import { TouchButton } from '../../kit/touch-button';
import { BatchEntryDialog } from '../../products/shelf/batch-entry-dialog';
import { BoxIcon, CheckIcon, EditIcon, PlusIcon } from '../../shell/icons';
import { ask, type DialogProps } from '../../shell/layers/navigator';
import { ToastUtils } from '../../shell/messages/toast-utils';
import { DocumentDialog } from '../documents/document-dialog';
import { figure, figureText, soFar } from '../documents/document-form';
import { barcodeColumn, DayField, HeadRow, NameField, PriceField, QuantityField } from '../documents/document-head';
import { type DocumentProps, useDocumentForm } from '../documents/use-document-form';
import { NewTraderButton, type Trader, TraderField, useTraders } from '../parties/party-field';
import { type InboundForm, inboundRule, SupplierPrices } from './inbound-form';
import { usualOperator, useOperators } from './operators';

export const editPurchaseInbound = (props: DocumentProps): Promise<void> => ask(PurchaseInboundDialog, props, { dismissible: false });

type Line = InboundForm['lines'][number];

const columnsOf = (form: InboundForm): readonly LineColumn<Line>[] => [
  barcodeColumn,
  { key: 'name', title: '商品名称', width: '1fr', cell: (line) => <NameField line={line} form={form} /> },
  { key: 'unit', title: '单位', width: '44px', cell: ({ unit }) => unit },
  { key: 'quantity', title: '数量', width: '84px', align: 'end', cell: (line) => <QuantityField label="数量" line={line} form={form} /> },
  { key: 'price', title: '进价', width: '104px', align: 'end', cell: (line) => <PriceField label="进价" line={line} form={form} /> },
  { key: 'retail', title: '售价', width: '104px', align: 'end', cell: (line) => <RetailField line={line} form={form} /> },
  { key: 'amount', title: '小计', width: '92px', align: 'end', cell: ({ quantity, price }) => <b>¥{(soFar(quantity) * soFar(price)).toFixed(2)}</b> },
  { key: 'batch', title: '批次', width: '44px', cell: (line) => <BatchButton line={line} form={form} /> },
];

const totalsOf = (form: InboundForm) => (
  <>
    <span>
      入库数量：<b>{figureText(form.quantity)} 件</b>
    </span>
    <span>
      入库金额：<b style={{ color: 'var(--primary-dark)' }}>¥{form.amount.toFixed(2)}</b>
    </span>
  </>
);

const RetailField = ({ line: { key, retailPrice }, form }: { line: Line; form: InboundForm }) => (
  <LineField isFigure unit="¥" label="售价" value={retailPrice} isWrong={retailPrice.trim() !== '' && Number.isNaN(figure(retailPrice))} onChange={(typed) => form.setLine(key, { retailPrice: typed })} />
);

function BatchButton({ line, form }: { line: Line; form: InboundForm }) {
  const enter = async (): Promise<void> => {
    const { supplier } = form.head;
    const entered = await ask(BatchEntryDialog, { productName: line.name, quantity: soFar(line.quantity), purchasePrice: soFar(line.price), supplierId: supplier?.id ?? null, supplierName: supplier?.name ?? null });
    if (!entered?.success) return;
    form.setLine(line.key, { batch: { ...entered.batch_data } });
    ToastUtils.success('批次信息已录入');
  };
  const label = line.batch ? '已录入批次' : '录入批次';
  return <TouchButton kind={line.batch ? 'softGo' : 'soft'} size="small" style={{ padding: 0 }} title={label} aria-label={label} icon={line.batch ? <CheckIcon size={20} /> : <PlusIcon size={20} />} onClick={() => void enter()} />;
}

const PurchaseInboundDialog = observer(function PurchaseInboundDialog(props: DocumentProps & DialogProps<void>) {
  const { record, close } = props;
  const [prices] = useState(() => new SupplierPrices());
  const [rule] = useState(() => inboundRule(prices));
  const form = useDocumentForm(rule, props);
  useEffect(() => () => prices.dispose(), [prices]);
  return (
    <DocumentDialog
      form={form}
      title={record ? '编辑采购入库' : '新增采购入库'}
      icon={record ? <EditIcon /> : <BoxIcon />}
      headTitle="入库基本信息"
      head={<Head form={form} prices={prices} />}
      linesTitle="入库商品"
      columnsOf={columnsOf}
      empty="请扫码或选择入库商品"
      totals={totalsOf}
      onClose={close}
    >
      <Remark form={form} />
    </DocumentDialog>
  );
});

const Head = observer(function Head({ form, prices }: { form: InboundForm; prices: SupplierPrices }) {
  const { traders, reload } = useTraders('supplier');
  const operators = useOperators();
  const { head, isBusy, set } = form;
  useEffect(() => {
    if (!isBusy && !head.operator && operators.length) set({ operator: usualOperator(operators) });
  }, [isBusy, head.operator, operators, set]);
  const choose = (supplier: Trader): void => {
    set({ supplier });
    void prices.ask(supplier.id);
  };
  const staff = head.operator && !operators.some(({ id }) => id === head.operator!.id) ? [head.operator, ...operators] : operators;
  return (
    <HeadRow>
      <TraderField party="supplier" traders={traders} chosen={head.supplier} onChange={choose} />
      <NewTraderButton party="supplier" reload={reload} onAdded={choose} />
      <DayField label="入库日期" day={head.date} onChange={(date) => set({ date })} />
      <Field label="操作员">
        <Dropdown label="操作员" width={200} choices={staff.map(({ id, name }) => ({ value: String(id), label: name || '-' }))} value={head.operator ? String(head.operator.id) : ''} onChange={(id) => set({ operator: staff.find((other) => String(other.id) === id)! })} />
      </Field>
    </HeadRow>
  );
});

const Remark = observer(function Remark({ form: { head, set } }: { form: InboundForm }) {
  return (
    <HeadRow>
      <TextField label="备注说明" placeholder="请输入备注" value={head.remark} onChange={(remark) => set({ remark })} />
    </HeadRow>
  );
});
