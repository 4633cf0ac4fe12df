/*
 * Edits one delivery of a supplier in a dialog, new or stored. The dialog makes one price source
 * and one form rule, and the shared document form built from that rule feeds the head, the line
 * table and the totals. Choosing a supplier in the head stores it in the form and asks the price
 * source for that supplier. Table cells write what was typed back to the form by line key, and
 * amounts are worked out again from those texts. A batch entered for a line can also change that
 * line's price and quantity.
 */
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { S } from '../../../l10n/localization-service';
import { Money } from '../../../utils/money';
import { Dropdown } from '../../kit/dropdown';
import { Field, TextField } from '../../kit/fields';
import { type LineColumn, LineField } from '../../kit/line-table';
import { TouchButton } from '../../kit/touch-button';
import { BatchEntryDialog } from '../../products/shelf/batch-entry-dialog';
import { BoxIcon, CheckIcon, EditIcon, PlusIcon } from '../../shell/icons';
import { ask, type DialogProps } from '../../shell/layers/navigator';
import { ToastUtils } from '../../shell/messages/toast-utils';
import { DocumentDialog } from '../documents/document-dialog';
import { counted, figureText, isMistyped, priceText, soFar } from '../documents/form-line';
import { barcodeColumn, DayField, HeadRow, NameField, PriceField, QuantityField, Total } from '../documents/document-head';
import { type DocumentProps, useDocumentForm } from '../documents/use-document-form';
import { NewTraderButton, type Trader, TraderField, useTraders } from '../parties/party-field';
import { type InboundForm, inboundRule, SupplierPrices } from './inbound-form';
import { usualOperator, useOperators } from './operators';

/**
 * The dialog can't be dismissed from outside, so typed lines are not lost by a stray touch; it
 * ends through its own close.
 */
export const editPurchaseInbound = (props: DocumentProps): Promise<void> => ask(PurchaseInboundDialog, props, { dismissible: false });

type Line = InboundForm['lines'][number];

/**
 * Figures stay texts in the line while they are typed, so the amount is worked out here from what
 * can be read so far: 3 counted at a price of "2.5" make 7.5 before formatting. The retail price
 * takes no part in it.
 */
const columnsOf = (form: InboundForm): readonly LineColumn<Line>[] => [
  barcodeColumn(),
  { key: 'name', title: S('inventory.product_name'), width: '1fr', cell: (line) => <NameField line={line} form={form} /> },
  { key: 'unit', title: S('inventory.unit'), width: '44px', cell: ({ unit }) => unit },
  { key: 'quantity', title: S('wholesale.quantity'), width: '104px', align: 'end', cell: (line) => <QuantityField label={S('wholesale.quantity')} line={line} form={form} /> },
  { key: 'price', title: S('inventory.cost_price'), width: '104px', align: 'end', cell: (line) => <PriceField label={S('inventory.cost_price')} line={line} form={form} /> },
  { key: 'retail', title: S('documents.inbound.retail_price'), width: '104px', align: 'end', cell: (line) => <RetailField line={line} form={form} /> },
  { key: 'amount', title: S('wholesale.subtotal'), width: '108px', align: 'end', cell: (line) => <b>¥{Money.format(counted(line) * soFar(line.price))}</b> },
  { key: 'batch', title: S('documents.inbound.batch'), width: '44px', cell: (line) => <BatchButton line={line} form={form} /> },
];

const totalsOf = (form: InboundForm) => (
  <>
    <Total label={S('documents.inbound.quantity')}>{S('documents.pieces', { count: figureText(form.quantity) })}</Total>
    <Total label={S('documents.inbound.amount')} color="primary-dark">
      ¥{Money.format(form.amount)}
    </Total>
  </>
);

/**
 * The typed text goes into the line as it stands, even when it is no proper figure; isMistyped
 * only marks the field. The line is found by its key, not by its place in the table.
 */
const RetailField = ({ line: { key, retailPrice }, form }: { line: Line; form: InboundForm }) => (
  <LineField isFigure unit="¥" label={S('documents.inbound.retail_price')} value={retailPrice} isWrong={isMistyped(retailPrice)} onChange={(typed) => form.setLine(key, { retailPrice: typed })} />
);

/** Whether a batch is some of what was counted: several figures stand there, or one that neither a scan has proposed nor the last batch told. */
const isPart = (quantity: number, line: Line): boolean =>
  quantity <= counted(line) && line.stood === undefined && (line.typedOver !== undefined || (line.quantity !== '1' && soFar(line.quantity) !== line.batch?.quantity));

/**
 * Asks for the batch of one line and takes over what was entered. The batch itself is stored on
 * the line first, then its price if it has one, and last its quantity if that speaks for the line
 * as a whole.
 */
function BatchButton({ line, form }: { line: Line; form: InboundForm }) {
  const enter = async (): Promise<void> => {
    const { supplier } = form.head;
    // The batch dialog starts from what the line holds at the moment of the touch. Without a
    // chosen supplier both supplier fields go in as null.
    const entered = await ask(BatchEntryDialog, { productName: line.name, quantity: counted(line), purchasePrice: soFar(line.price), supplierId: supplier?.id ?? null, supplierName: supplier?.name ?? null });
    // A dialog that was closed without a result, or one that reports no success, leaves the line
    // as it was.
    if (!entered?.success) return;
    const { quantity, purchase_price } = entered.batch_data;
    // A batch whose purchase price is null keeps the price that stands in the line; only a price
    // that was told replaces it.
    form.setLine(line.key, { batch: { ...entered.batch_data }, ...(purchase_price !== null && { price: priceText(purchase_price) }) });
    // A batch may be smaller than the line. With 12 counted and "12" in the field, no earlier
    // batch and nothing in stood, a batch of 5 is a part and the line stays at 12. With a lone "1"
    // counted, a batch of 24 is more than the count, so the line becomes 24.
    if (quantity !== counted(line) && !isPart(quantity, line)) {
      // It tells of what was scanned just now, or else of all.
      if (line.stood === undefined) form.setLine(line.key, { typedOver: undefined });
      // The new figure is written after typedOver has been cleared, so that the cleared value
      // can't wipe out anything this call sets. Where stood is set, typedOver is left alone.
      form.writeQuantity(line.key, figureText(quantity));
    }
    // This confirms the batch, not the quantity: it also shows when the quantity of the line was
    // kept.
    ToastUtils.success(S('documents.inbound.batch_taken'));
  };
  const label = line.batch ? S('documents.inbound.has_batch') : S('documents.inbound.enter_batch');
  // The button has no padding because its column is just 44px wide. It shows an icon alone, so the
  // label goes into both the title and the aria-label.
  return <TouchButton kind={line.batch ? 'softGo' : 'soft'} size="small" style={{ padding: 0 }} title={label} aria-label={label} icon={line.batch ? <CheckIcon size={20} /> : <PlusIcon size={20} />} onClick={() => void enter()} />;
}

/**
 * The price source and the rule are made in useState initialisers, so they keep their identity
 * over all renders. The rule and the head must share the same price source, or prices asked for in
 * the head would not reach the rule.
 */
const PurchaseInboundDialog = observer(function PurchaseInboundDialog(props: DocumentProps & DialogProps<void>) {
  const { record, close } = props;
  const [prices] = useState(() => new SupplierPrices());
  const [rule] = useState(() => inboundRule(prices));
  const form = useDocumentForm(rule, props);
  // The price source belongs to this dialog, which disposes of it when it is unmounted.
  useEffect(() => () => prices.dispose(), [prices]);
  return (
    <DocumentDialog
      form={form}
      title={record ? S('documents.inbound.edit') : S('documents.inbound.new')}
      icon={record ? <EditIcon /> : <BoxIcon />}
      headTitle={S('documents.inbound.head')}
      head={<Head form={form} prices={prices} />}
      linesTitle={S('documents.inbound.goods')}
      columnsOf={columnsOf}
      empty={S('documents.inbound.none')}
      totals={totalsOf}
      onClose={close}
    >
      <Remark form={form} />
    </DocumentDialog>
  );
});

const Head = observer(function Head({ form, prices }: { form: InboundForm; prices: SupplierPrices }) {
  const suppliers = useTraders('supplier');
  const { rows: operators, opening } = useOperators();
  const { head, isBusy, set, presume } = form;
  // The usual operator is filled in once the form is idle and the operators have been read. An
  // operator who already stands in the head, stored or chosen, is not replaced.
  useEffect(() => {
    if (!isBusy && !head.operator && operators.length) presume({ operator: usualOperator(operators) });
  }, [isBusy, head.operator, operators, presume]);
  // Both the supplier field and the button for a new supplier come through here, so a supplier
  // added just now also has its prices asked for. The request is not awaited, and the head shows
  // the supplier meanwhile.
  const choose = (supplier: Trader): void => {
    set({ supplier });
    void prices.ask(supplier.id);
  };
  // A stored operator may be missing from the list. Operator 7 with a list of 1 and 2 gives the
  // choices 7, 1, 2, so the dropdown can still show the name. The choice is looked up in this same
  // list, which is why the lookup counts on finding it.
  const staff = head.operator && !operators.some(({ id }) => id === head.operator!.id) ? [head.operator, ...operators] : operators;
  return (
    <HeadRow>
      <TraderField party="supplier" traders={suppliers} chosen={head.supplier} onChange={choose} />
      <NewTraderButton party="supplier" reload={suppliers.reload} onAdded={choose} />
      <DayField label={S('documents.inbound.date')} day={head.date} onChange={(date) => set({ date })} />
      <Field label={S('documents.staff')}>
        <Dropdown {...opening} label={S('documents.staff')} width={200} choices={staff.map(({ id, name }) => ({ value: String(id), label: name || '-' }))} value={head.operator ? String(head.operator.id) : ''} onChange={(id) => set({ operator: staff.find((other) => String(other.id) === id)! })} />
      </Field>
    </HeadRow>
  );
});

const Remark = observer(function Remark({ form: { head, set } }: { form: InboundForm }) {
  return (
    <HeadRow>
      <TextField label={S('documents.remark')} placeholder={S('wholesale.remark_hint')} value={head.remark} onChange={(remark) => set({ remark })} />
    </HeadRow>
  );
});
