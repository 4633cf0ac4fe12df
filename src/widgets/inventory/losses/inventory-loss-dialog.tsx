/*
 * Opens the dialog in which a loss is written or changed. `editLoss` puts the dialog on screen,
 * the dialog gets its form from `useDocumentForm` with `lossRule`, and the fields read the head
 * and write back through `set`. Lines and totals are handed to `DocumentDialog` as functions of
 * the form, so this code keeps no state of its own.
 */
import { observer } from 'mobx-react-lite';
import { S } from '../../../l10n/localization-service';
import { Money } from '../../../utils/money';
import { TextField } from '../../kit/fields';
import type { LineColumn } from '../../kit/line-table';
import { WarningIcon } from '../../shell/icons';
import { ask, type DialogProps } from '../../shell/layers/navigator';
import { DocumentDialog } from '../documents/document-dialog';
import type { DocumentForm } from '../documents/document-form';
import { counted, figureText, type FormLine, soFar } from '../documents/form-line';
import { ApprovalField, barcodeColumn, DayField, HeadRow, QuantityField, SaidField, Total } from '../documents/document-head';
import { type DocumentProps, useDocumentForm } from '../documents/use-document-form';
import { type LossHead, lossRule, operatorName } from './loss-form';

/**
 * The promise carries no value: a caller that must follow a save gives `onSaved` in the props.
 */
export const editLoss = (props: DocumentProps): Promise<void> => ask(InventoryLossDialog, props, { dismissible: false });

type Form = DocumentForm<LossHead, FormLine>;

/**
 * The quantity is the one figure that can be changed here; name, stock and price are plain text.
 * The amount is worked out at drawing: a count of 3 at a price of 4.5 gives 13.5 before
 * formatting.
 */
const columnsOf = (form: Form): readonly LineColumn<Form['lines'][number]>[] => [
  barcodeColumn(),
  { key: 'name', title: S('inventory.product_name'), width: '1fr', cell: ({ name }) => name || '-' },
  { key: 'unit', title: S('inventory.unit'), width: '56px', cell: ({ unit }) => unit },
  { key: 'stock', title: S('documents.loss.stock'), width: '84px', align: 'end', cell: ({ formerQuantity }) => figureText(formerQuantity) },
  { key: 'quantity', title: S('documents.loss.quantity'), width: '112px', align: 'end', cell: (line) => <QuantityField label={S('documents.loss.quantity')} line={line} form={form} /> },
  { key: 'price', title: S('wholesale.unit_price'), width: '84px', align: 'end', cell: ({ price }) => `¥${Money.format(soFar(price))}` },
  { key: 'amount', title: S('documents.loss.amount'), width: '100px', align: 'end', cell: (line) => <b style={{ color: 'var(--danger)' }}>¥{Money.format(counted(line) * soFar(line.price))}</b> },
];

/**
 * Both figures are the form's own sums, not added up again from the lines.
 */
const totalsOf = (form: Form) => (
  <>
    <Total label={S('documents.loss.quantity')}>{S('documents.pieces', { count: figureText(form.quantity) })}</Total>
    <Total label={S('documents.loss.amount')} color="danger">
      ¥{Money.format(form.amount)}
    </Total>
  </>
);

const InventoryLossDialog = observer(function InventoryLossDialog(props: DocumentProps & DialogProps<void>) {
  const { record, close } = props;
  // The hook builds the form once, on the first render. Another `record` in later props would not
  // reach it, so a different document needs a newly opened dialog.
  const form = useDocumentForm(lossRule, props);
  // `set` is called without its form from here on, so it has to stay bound to it. The fields hand
  // it just the key they change.
  const { head, set } = form;
  return (
    <DocumentDialog
      form={form}
      title={record ? S('documents.loss.edit') : S('documents.loss.new')}
      icon={<WarningIcon />}
      headTitle={S('documents.loss.head')}
      head={
        <HeadRow>
          <DayField isRequired label={S('documents.loss.date')} day={head.date} onChange={(date) => set({ date })} />
          <SaidField label={S('documents.staff')}>{operatorName()}</SaidField>
          <ApprovalField status={head.status} onChange={(status) => set({ status })} />
        </HeadRow>
      }
      linesTitle={S('documents.loss.goods')}
      columnsOf={columnsOf}
      empty={S('documents.loss.none')}
      totals={totalsOf}
      onClose={close}
    >
      <HeadRow>
        <TextField isRequired name="reason" label={S('documents.loss.reason')} placeholder={S('documents.loss.reason_hint')} value={head.reason} onChange={(reason) => set({ reason })} />
        <TextField label={S('documents.remark')} placeholder={S('wholesale.remark_hint')} value={head.remark} onChange={(remark) => set({ remark })} />
      </HeadRow>
    </DocumentDialog>
  );
});
