import { observer } from 'mobx-react-lite';
import { TextField } from '../../kit/fields';
import type { LineColumn } from '../../kit/line-table';
import { WarningIcon } from '../../shell/icons';
import { ask, type DialogProps } from '../../shell/layers/navigator';
import { DocumentDialog } from '../documents/document-dialog';
import { type DocumentForm, figureText, type FormLine, soFar } from '../documents/document-form';
import { ApprovalField, barcodeColumn, DayField, HeadRow, QuantityField, SaidField } from '../documents/document-head';
import { type DocumentProps, useDocumentForm } from '../documents/use-document-form';
import { type LossHead, lossRule, operatorName } from './loss-form';

export const editLoss = (props: DocumentProps): Promise<void> => ask(InventoryLossDialog, props, { dismissible: false });

type Form = DocumentForm<LossHead, FormLine>;

const columnsOf = (form: Form): readonly LineColumn<Form['lines'][number]>[] => [
  barcodeColumn,
  { key: 'name', title: '商品名称', width: '1fr', cell: ({ name }) => name || '-' },
  { key: 'unit', title: '单位', width: '56px', cell: ({ unit }) => unit },
  { key: 'stock', title: '库存数量', width: '84px', align: 'end', cell: ({ formerQuantity }) => figureText(formerQuantity) },
  { key: 'quantity', title: '报损数量', width: '92px', align: 'end', cell: (line) => <QuantityField label="报损数量" line={line} form={form} /> },
  { key: 'price', title: '单价', width: '84px', align: 'end', cell: ({ price }) => `¥${soFar(price).toFixed(2)}` },
  { key: 'amount', title: '报损金额', width: '100px', align: 'end', cell: ({ quantity, price }) => <b style={{ color: 'var(--danger)' }}>¥{(soFar(quantity) * soFar(price)).toFixed(2)}</b> },
];

const totalsOf = (form: Form) => (
  <>
    <span>
      报损数量：<b>{figureText(form.quantity)} 件</b>
    </span>
    <span>
      报损金额：<b style={{ color: 'var(--danger)' }}>¥{form.amount.toFixed(2)}</b>
    </span>
  </>
);

const InventoryLossDialog = observer(function InventoryLossDialog(props: DocumentProps & DialogProps<void>) {
  const { record, close } = props;
  const form = useDocumentForm(lossRule, props);
  const { head, set } = form;
  return (
    <DocumentDialog
      form={form}
      title={record ? '编辑库存报损' : '新增库存报损'}
      icon={<WarningIcon />}
      headTitle="报损基本信息"
      head={
        <HeadRow>
          <DayField label="报损日期 *" day={head.date} onChange={(date) => set({ date })} />
          <SaidField label="操作员">{operatorName()}</SaidField>
          <ApprovalField status={head.status} onChange={(status) => set({ status })} />
        </HeadRow>
      }
      linesTitle="报损商品"
      columnsOf={columnsOf}
      empty="请选择需要报损的商品"
      totals={totalsOf}
      onClose={close}
    >
      <HeadRow>
        <TextField isRequired label="报损原因" placeholder="请输入报损原因" value={head.reason} onChange={(reason) => set({ reason })} />
        <TextField label="备注说明" placeholder="请输入备注" value={head.remark} onChange={(remark) => set({ remark })} />
      </HeadRow>
    </DocumentDialog>
  );
});
