import { observer } from 'mobx-react-lite';
import { useEffect } from 'react';
import { Dropdown } from '../../kit/dropdown';
import { Field, TextField } from '../../kit/fields';
import type { LineColumn } from '../../kit/line-table';
import { CheckCircleIcon } from '../../shell/icons';
import { ask, type DialogProps } from '../../shell/layers/navigator';
import { DocumentDialog } from '../documents/document-dialog';
import { figureText, soFar } from '../documents/document-form';
import { ApprovalField, barcodeColumn, DayField, HeadRow, QuantityField } from '../documents/document-head';
import { type DocumentProps, useDocumentForm } from '../documents/use-document-form';
import { type CheckForm, checkRule, difference, fetchBooks } from './check-form';
import { Difference, DifferenceAmount } from './difference';

export const editCheck = (props: DocumentProps): Promise<void> => ask(InventoryCheckDialog, props, { dismissible: false });

export const checkTypes = [
  { value: 'full', label: '全盘' },
  { value: 'partial', label: '抽盘' },
];

type Line = CheckForm['lines'][number];

const columnsOf = (form: CheckForm): readonly LineColumn<Line>[] => [
  { key: 'place', title: '#', width: '32px', cell: (_line, index) => index + 1 },
  barcodeColumn,
  { key: 'name', title: '商品名称', width: '1fr', cell: ({ name }) => name || '-' },
  { key: 'unit', title: '单位', width: '48px', cell: ({ unit }) => unit },
  { key: 'book', title: '账面数量', width: '80px', align: 'end', cell: ({ formerQuantity }) => figureText(formerQuantity) },
  { key: 'quantity', title: '实盘数量', width: '92px', align: 'end', cell: (line) => <QuantityField label="实盘数量" isRequired line={line} form={form} /> },
  { key: 'difference', title: '差异数量', width: '80px', align: 'end', cell: (line) => <Difference value={difference(line)} /> },
  { key: 'price', title: '零售价', width: '80px', align: 'end', cell: ({ price }) => `¥${soFar(price).toFixed(2)}` },
  { key: 'amount', title: '差异金额', width: '96px', align: 'end', cell: (line) => <DifferenceAmount value={difference(line) * soFar(line.price)} /> },
];

const InventoryCheckDialog = observer(function InventoryCheckDialog(props: DocumentProps & DialogProps<void>) {
  const { record, sent, close } = props;
  const form = useDocumentForm(checkRule, props);
  useEffect(() => {
    if (form.isNew && !sent) void fetchBooks(form).catch(() => undefined);
  }, [form, sent]);
  const { head, set } = form;
  return (
    <DocumentDialog
      form={form}
      title={record ? '编辑库存盘点' : '新增库存盘点'}
      icon={<CheckCircleIcon />}
      headTitle="盘点基本信息"
      head={
        <HeadRow>
          <Field label="盘点类型 *">
            <Dropdown label="盘点类型" width={160} choices={checkTypes} value={head.type} onChange={(type) => set({ type })} />
          </Field>
          <DayField label="盘点日期" day={head.date} onChange={(date) => set({ date })} />
          <TextField label="操作员" value={head.operator} onChange={(operator) => set({ operator })} />
          <ApprovalField status={head.status} onChange={(status) => set({ status })} />
        </HeadRow>
      }
      linesTitle="盘点商品"
      columnsOf={columnsOf}
      empty="请选择盘点商品"
      totals={figuresOf}
      onClose={close}
    >
      <HeadRow>
        <TextField label="备注说明" placeholder="请输入备注" value={head.remark} onChange={(remark) => set({ remark })} />
      </HeadRow>
    </DocumentDialog>
  );
});

function figuresOf({ lines }: CheckForm) {
  const differences = lines.map(difference);
  const sum = (values: readonly number[]): number => values.reduce((total, value) => total + value, 0);
  return (
    <>
      <span>
        盘点商品 <b>{lines.length} 款</b>
      </span>
      <span>
        盘盈 <b style={{ color: 'var(--success)' }}>{differences.filter((value) => value > 0).length} 款</b>
      </span>
      <span>
        盘亏 <b style={{ color: 'var(--danger)' }}>{differences.filter((value) => value < 0).length} 款</b>
      </span>
      <span>
        差异数量 <Difference value={sum(differences)} />
      </span>
      <span>
        差异金额 <DifferenceAmount value={sum(lines.map((line) => difference(line) * soFar(line.price)))} />
      </span>
    </>
  );
}
