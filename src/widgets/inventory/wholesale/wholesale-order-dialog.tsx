/*
 * Lets the user add or edit a wholesale order in a dialog: the customer, the day, the goods with
 * their quantities and prices, and a remark. editWholesaleOrder opens it through the navigator,
 * and the dialog makes one form from its props with useDocumentForm and orderRule. The head, the
 * remark, the line columns and the total all work on that one form, so a change in one place
 * reaches the others through it. DocumentDialog draws the frame and is handed columnsOf and
 * totalsOf as functions that take the form.
 */
import { observer } from 'mobx-react-lite';
import { S } from '../../../l10n/localization-service';
import { Money } from '../../../utils/money';
import { TextField } from '../../kit/fields';
import type { LineColumn } from '../../kit/line-table';
import { BoxIcon, EditIcon } from '../../shell/icons';
import { ask, type DialogProps } from '../../shell/layers/navigator';
import { DocumentDialog } from '../documents/document-dialog';
import { counted, soFar } from '../documents/form-line';
import { barcodeColumn, DayField, HeadRow, NameField, PriceField, QuantityField, Total } from '../documents/document-head';
import { type DocumentProps, useDocumentForm } from '../documents/use-document-form';
import { NewTraderButton, TraderField, useTraders } from '../parties/party-field';
import { type OrderForm, orderRule } from './order-form';

/**
 * The promise carries no value, so a caller learns of a saved order through onSaved in the props.
 * The dialog is a const declared further down, which works because it is read only when this
 * function is called, after the module has loaded.
 */
export const editWholesaleOrder = (props: DocumentProps): Promise<void> => ask(WholesaleOrderDialog, props, { dismissible: false });

/**
 * The columns need the form because name, quantity and price are fields that edit the line in
 * place. The subtotal is multiplied out at drawing time from what the fields hold so far: a count
 * of 3 at a price of 2.5 gives 7.5, which Money then formats.
 */
const columnsOf = (form: OrderForm): readonly LineColumn<OrderForm['lines'][number]>[] => [
  barcodeColumn(),
  { key: 'name', title: S('wholesale.product_name'), width: '1fr', cell: (line) => <NameField line={line} form={form} /> },
  { key: 'unit', title: S('inventory.unit'), width: '56px', cell: ({ unit }) => unit },
  { key: 'quantity', title: S('wholesale.quantity'), width: '112px', align: 'end', cell: (line) => <QuantityField label={S('wholesale.quantity')} line={line} form={form} /> },
  { key: 'price', title: S('wholesale.unit_price'), width: '116px', align: 'end', cell: (line) => <PriceField label={S('wholesale.unit_price')} line={line} form={form} /> },
  { key: 'amount', title: S('wholesale.subtotal'), width: '108px', align: 'end', cell: (line) => <b>¥{Money.format(counted(line) * soFar(line.price))}</b> },
];

const totalsOf = (form: OrderForm) => (
  <Total label={S('wholesale.total')} color="primary-dark">
    ¥{Money.format(form.amount)}
  </Total>
);

/**
 * A record in the props means editing, and null means a new order; the title and the icon both
 * follow from that.
 */
const WholesaleOrderDialog = observer(function WholesaleOrderDialog(props: DocumentProps & DialogProps<void>) {
  const { record, close } = props;
  const form = useDocumentForm(orderRule, props);
  return (
    <DocumentDialog
      form={form}
      title={S(record ? 'wholesale.edit_order' : 'wholesale.add_order')}
      icon={record ? <EditIcon /> : <BoxIcon />}
      headTitle={S('wholesale.order_basic_info')}
      head={<Head form={form} />}
      linesTitle={S('wholesale.product_detail')}
      pickLabel={S('wholesale.add_product')}
      columnsOf={columnsOf}
      empty={S('wholesale.no_products')}
      totals={totalsOf}
      onClose={close}
    >
      <Remark form={form} />
    </DocumentDialog>
  );
});

/**
 * set takes only the fields that change, and clearing the customer writes null. It is taken off
 * the form and called on its own, so it has to work without the form as its receiver.
 */
const Head = observer(function Head({ form: { head, set } }: { form: OrderForm }) {
  const customers = useTraders('customer');
  return (
    <HeadRow>
      <TraderField party="customer" traders={customers} chosen={head.customer} onChange={(customer) => set({ customer })} onClear={() => set({ customer: null })} />
      <NewTraderButton party="customer" reload={customers.reload} onAdded={(customer) => set({ customer })} />
      <DayField label={S('wholesale.order_date')} day={head.date} onChange={(date) => set({ date })} />
    </HeadRow>
  );
});

const Remark = observer(function Remark({ form: { head, set } }: { form: OrderForm }) {
  return (
    <HeadRow>
      <TextField label={S('wholesale.remark')} placeholder={S('wholesale.remark_hint')} value={head.remark} onChange={(remark) => set({ remark })} />
    </HeadRow>
  );
});
