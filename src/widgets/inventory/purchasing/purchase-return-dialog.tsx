import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { type JsonRecord, text } from '../../../models/read-json';
import { InventoryService } from '../../../services/inventory/inventory-service';
import { shared } from '../../../utils/registry';
import { Dropdown } from '../../kit/dropdown';
import { Field, TextField } from '../../kit/fields';
import { Latest } from '../../kit/latest';
import type { LineColumn } from '../../kit/line-table';
import { EditIcon, UndoIcon } from '../../shell/icons';
import { ask, type DialogProps } from '../../shell/layers/navigator';
import { DocumentDialog } from '../documents/document-dialog';
import { figureText, soFar } from '../documents/document-form';
import { ApprovalField, barcodeColumn, DayField, HeadRow, NameField, PriceField, QuantityField } from '../documents/document-head';
import { type DocumentProps, useDocumentForm } from '../documents/use-document-form';
import { TraderField, useTraders } from '../parties/party-field';
import { amountOf, linesOfInbound, type ReturnForm, returnRule } from './return-form';

export const editPurchaseReturn = (props: DocumentProps): Promise<void> => ask(PurchaseReturnDialog, props, { dismissible: false });

const columnsOf = (form: ReturnForm): readonly LineColumn<ReturnForm['lines'][number]>[] => [
  barcodeColumn,
  { key: 'name', title: '商品名称', width: '1fr', cell: (line) => <NameField line={line} form={form} /> },
  // What the shop never bought has no price yet.
  { key: 'price', title: '进价', width: '108px', align: 'end', cell: (line) => (line.isNew ? <PriceField label="进价" line={line} form={form} /> : `¥${soFar(line.price).toFixed(2)}`) },
  { key: 'unit', title: '单位', width: '56px', cell: ({ unit }) => unit },
  { key: 'quantity', title: '退货数量', width: '92px', align: 'end', cell: (line) => <QuantityField label="退货数量" line={line} form={form} /> },
  { key: 'amount', title: '退货金额', width: '100px', align: 'end', cell: ({ quantity, price }) => <b style={{ color: 'var(--danger)' }}>¥{(soFar(quantity) * soFar(price)).toFixed(2)}</b> },
];

const totalsOf = (form: ReturnForm) => (
  <>
    <span>
      退货数量：<b>{figureText(form.quantity)} 件</b>
    </span>
    <span>
      退货金额：<b style={{ color: 'var(--danger)' }}>¥{form.amount.toFixed(2)}</b>
    </span>
  </>
);

const PurchaseReturnDialog = observer(function PurchaseReturnDialog(props: DocumentProps & DialogProps<void>) {
  const { record, close } = props;
  const form = useDocumentForm(returnRule, props);
  const { traders } = useTraders('supplier');
  const { head, set } = form;
  const [inbounds] = useState(() => new Latest<readonly JsonRecord[]>());
  const supplierId = head.supplier?.id;
  useEffect(() => {
    if (supplierId !== undefined) void inbounds.ask(() => shared(InventoryService).rows('getSupplierPurchaseInbounds', supplierId));
  }, [inbounds, supplierId]);
  const chooseInbound = (inboundNo: string): void => {
    set({ inboundNo });
    const inbound = inbounds.answer?.find(({ inbound_no }) => text(inbound_no) === inboundNo);
    const taken = inbound ? linesOfInbound(inbound) : [];
    if (taken.length) form.replaceLines(taken);
  };
  return (
    <DocumentDialog
      form={form}
      title={record ? '编辑采购退货' : '新增采购退货'}
      icon={record ? <EditIcon /> : <UndoIcon />}
      headTitle="退货基本信息"
      head={
        <>
          <HeadRow>
            <TraderField
              party="supplier"
              traders={traders}
              chosen={head.supplier}
              onChange={(supplier) => {
                set({ supplier, inboundNo: '' });
                form.replaceLines([]);
              }}
            />
            <Field label="关联入库单（可选）">
              <Dropdown
                label="关联入库单（可选）"
                width={320}
                disabled={!inbounds.answer?.length}
                choices={(inbounds.answer ?? []).map((inbound) => ({ value: text(inbound.inbound_no) ?? '', label: `${text(inbound.inbound_no) ?? ''} (¥${amountOf(inbound)})` }))}
                value={head.inboundNo}
                onChange={chooseInbound}
              />
            </Field>
            <DayField label="退货日期" day={head.date} onChange={(date) => set({ date })} />
          </HeadRow>
          <HeadRow>
            <TextField label="退货原因" placeholder="请输入退货原因" value={head.reason} onChange={(reason) => set({ reason })} />
            <ApprovalField draft="草稿" status={head.status} onChange={(status) => set({ status })} />
          </HeadRow>
        </>
      }
      linesTitle="退货商品"
      columnsOf={columnsOf}
      empty="请选择退货商品"
      totals={totalsOf}
      onClose={close}
    >
      <HeadRow>
        <TextField label="备注说明" placeholder="请输入备注" value={head.remark} onChange={(remark) => set({ remark })} />
      </HeadRow>
    </DocumentDialog>
  );
});
