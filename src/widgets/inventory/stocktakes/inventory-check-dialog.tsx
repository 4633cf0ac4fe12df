/*
 * Opens the dialog in which a stocktake is entered or changed. The form made from `checkRule`
 * holds head and lines; the fields write to it through `set`, and the columns and totals are
 * worked out from its lines whenever they are drawn. When the dialog appears, `fetchBooks` starts
 * in the background and may correct book quantities while somebody is already counting.
 */
import { observer } from 'mobx-react-lite';
import { useEffect } from 'react';
import { S } from '../../../l10n/localization-service';
import { Money } from '../../../utils/money';
import { Dropdown } from '../../kit/dropdown';
import { Field, TextField } from '../../kit/fields';
import type { LineColumn } from '../../kit/line-table';
import { CheckCircleIcon } from '../../shell/icons';
import { ask, type DialogProps } from '../../shell/layers/navigator';
import { DocumentDialog } from '../documents/document-dialog';
import { figureText, soFar } from '../documents/form-line';
import { ApprovalField, barcodeColumn, DayField, HeadRow, QuantityField } from '../documents/document-head';
import { type DocumentProps, useDocumentForm } from '../documents/use-document-form';
import { type CheckForm, checkRule, difference, fetchBooks } from './check-form';
import { Difference, DifferenceAmount } from './difference';

export const editCheck = (props: DocumentProps): Promise<void> => ask(InventoryCheckDialog, props, { dismissible: false });

/**
 * The labels are looked up on each call, not once at loading. The order matters: the detail view
 * of the stocktake list takes the first entry for `full` and the second for other kinds.
 */
export const checkTypes = () => [
  { value: 'full', label: S('documents.check.full') },
  { value: 'partial', label: S('documents.check.partial') },
];

type Line = CheckForm['lines'][number];

/**
 * Difference and amount are computed from the line as it is drawn: 3 counted against 5 in the
 * books at 2.50 give -2 and -5.00. The quantity cell writes back to the form, which is why the
 * columns need it.
 */
const columnsOf = (form: CheckForm): readonly LineColumn<Line>[] => [
  { key: 'place', title: '#', width: '32px', cell: (_line, index) => index + 1 },
  barcodeColumn(),
  { key: 'name', title: S('inventory.product_name'), width: '1fr', cell: ({ name }) => name || '-' },
  { key: 'unit', title: S('inventory.unit'), width: '48px', cell: ({ unit }) => unit },
  { key: 'book', title: S('documents.check.book_quantity'), width: '80px', align: 'end', cell: ({ formerQuantity }) => figureText(formerQuantity) },
  { key: 'quantity', title: S('documents.check.counted_quantity'), width: '112px', align: 'end', cell: (line) => <QuantityField label={S('documents.check.counted_quantity')} isRequired line={line} form={form} /> },
  { key: 'difference', title: S('documents.check.difference_quantity'), width: '80px', align: 'end', cell: (line) => <Difference value={difference(line)} /> },
  { key: 'price', title: S('inventory.retail_price'), width: '80px', align: 'end', cell: ({ price }) => `¥${Money.format(soFar(price))}` },
  { key: 'amount', title: S('documents.check.difference_amount'), width: '112px', align: 'end', cell: (line) => <DifferenceAmount value={difference(line) * soFar(line.price)} /> },
];

const InventoryCheckDialog = observer(function InventoryCheckDialog(props: DocumentProps & DialogProps<void>) {
  const { record, close } = props;
  const form = useDocumentForm(checkRule, props);
  // `void` keeps the promise from React, which would take a returned value for a cleanup function.
  // Fetching and reading come before the first line is changed, so when either fails the lines
  // keep the book quantities they had, and the error is dropped.
  useEffect(() => void fetchBooks(form).catch(() => undefined), [form]);
  // `set` is called apart from the form below, so it has to work without `this`.
  const { head, set } = form;
  return (
    <DocumentDialog
      form={form}
      title={record ? S('documents.check.edit') : S('documents.check.new')}
      icon={<CheckCircleIcon />}
      headTitle={S('documents.check.head')}
      head={
        <HeadRow>
          <Field isRequired label={S('documents.check.type')}>
            <Dropdown label={S('documents.check.type')} width={160} choices={checkTypes()} value={head.type} onChange={(type) => set({ type })} />
          </Field>
          <DayField label={S('documents.check.date')} day={head.date} onChange={(date) => set({ date })} />
          <TextField label={S('documents.staff')} value={head.operator} onChange={(operator) => set({ operator })} />
          <ApprovalField status={head.status} onChange={(status) => set({ status })} />
        </HeadRow>
      }
      linesTitle={S('documents.check.goods')}
      columnsOf={columnsOf}
      empty={S('documents.check.none')}
      totals={figuresOf}
      onClose={close}
    >
      <HeadRow>
        <TextField label={S('documents.remark')} placeholder={S('wholesale.remark_hint')} value={head.remark} onChange={(remark) => set({ remark })} />
      </HeadRow>
    </DocumentDialog>
  );
});

const kinds = (count: number): string => S('documents.kinds', { count });

/**
 * Gains and losses are counted apart but summed together: +3 on one line and -3 on another show
 * one kind more, one kind less and a total of 0. The amount need not follow that total, since each
 * difference is first multiplied by its own price: +3 at 2 and -3 at 5 come to -9.
 */
function figuresOf({ lines }: CheckForm) {
  const differences = lines.map(difference);
  const sum = (values: readonly number[]): number => values.reduce((total, value) => total + value, 0);
  return (
    <>
      <span>
        {S('documents.check.goods')} <b>{kinds(lines.length)}</b>
      </span>
      <span>
        {S('documents.check.more')} <b style={{ color: 'var(--success)' }}>{kinds(differences.filter((value) => value > 0).length)}</b>
      </span>
      <span>
        {S('documents.check.less')} <b style={{ color: 'var(--danger)' }}>{kinds(differences.filter((value) => value < 0).length)}</b>
      </span>
      <span>
        {S('documents.check.difference_quantity')} <Difference value={sum(differences)} />
      </span>
      <span>
        {S('documents.check.difference_amount')} <DifferenceAmount value={sum(lines.map((line) => difference(line) * soFar(line.price)))} />
      </span>
    </>
  );
}
