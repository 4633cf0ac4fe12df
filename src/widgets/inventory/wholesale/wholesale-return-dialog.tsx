/*
 * Lets the user add or edit a wholesale return: who gives goods back, from which order, which
 * goods, when and why. The dialog makes one form with returnRule and shares it with the head, the
 * columns and the totals. Most of the logic sits in the head, where the customer decides which
 * orders can be chosen and the order can fill in the lines. Customer, order and lines therefore
 * have to change together, and the handlers in the head see to that.
 */
import { observer } from 'mobx-react-lite';
import { useEffect } from 'react';
import { S } from '../../../l10n/localization-service';
import type { JsonRecord } from '../../../models/read-json';
import { documentKinds, facts } from '../../../services/inventory/document-kinds';
import { Money } from '../../../utils/money';
import { Dropdown } from '../../kit/dropdown';
import { Field, TextField } from '../../kit/fields';
import { EditIcon, UndoIcon } from '../../shell/icons';
import { ask, type DialogProps } from '../../shell/layers/navigator';
import { DocumentDialog } from '../documents/document-dialog';
import { figureText } from '../documents/form-line';
import { DayField, HeadRow, Total } from '../documents/document-head';
import { returnColumns } from '../documents/return-lines';
import { type DocumentProps, useDocumentForm } from '../documents/use-document-form';
import { usePartyDocuments } from '../parties/party-documents';
import { type Trader, TraderField, useTraders } from '../parties/party-field';
import { linesOfOrder, type ReturnForm, returnRule } from './return-form';

export const editWholesaleReturn = (props: DocumentProps): Promise<void> => ask(WholesaleReturnDialog, props, { dismissible: false });

const columnsOf = (form: ReturnForm) => returnColumns(form, { name: S('wholesale.product_name'), price: S('wholesale.unit_price') });

/**
 * Both figures are read from the form, so they follow the lines without being kept here.
 */
const totalsOf = (form: ReturnForm) => (
  <>
    <Total label={S('wholesale.return_quantity')}>{figureText(form.quantity)}</Total>
    <Total label={S('wholesale.return_amount')} color="danger">
      ¥{Money.format(form.amount)}
    </Total>
  </>
);

/**
 * The number is the key of an order in this dialog: it filters the orders, is the value of a
 * choice and finds the order again. All three have to use this one function, or a chosen value
 * would match no order.
 */
const numberOf = (order: JsonRecord): string => facts(documentKinds.wholesale_order, order).number;

/**
 * As there is no children part here, the reason and the remark are drawn in the head.
 */
const WholesaleReturnDialog = observer(function WholesaleReturnDialog(props: DocumentProps & DialogProps<void>) {
  const { record, close } = props;
  const form = useDocumentForm(returnRule, props);
  return (
    <DocumentDialog
      form={form}
      title={S(record ? 'wholesale.edit_return' : 'wholesale.add_return')}
      icon={record ? <EditIcon /> : <UndoIcon />}
      headTitle={S('wholesale.return_basic_info')}
      head={<Head form={form} />}
      linesTitle={S('wholesale.return_products')}
      pickLabel={S('wholesale.select_product')}
      columnsOf={columnsOf}
      empty={S('wholesale.select_return_products')}
      totals={totalsOf}
      onClose={close}
    />
  );
});

const Head = observer(function Head({ form }: { form: ReturnForm }) {
  const { head, set, presume, replaceLines } = form;
  const { customer, customerName } = head;
  const customers = useTraders('customer');
  // Used as a filter, numberOf drops orders whose number is empty, since those could not be told
  // apart in the dropdown. Without a chosen customer the id is undefined.
  const orders = usePartyDocuments('getCustomerWholesaleOrders', customer?.id).filter(numberOf);
  // A return may be opened with only its customer's name. Once the customers are there, the first
  // one with exactly that name is put into the form; the effect runs again when the rows arrive,
  // and does nothing as soon as a customer is set.
  useEffect(() => {
    const named = !customer && customerName ? customers.rows.find(({ name }) => name === customerName) : undefined;
    if (named) presume({ customer: named });
  }, [customer, customerName, customers.rows, presume]);
  const choose = (chosen: Trader | null): void => {
    // Choosing the same customer again must not cost the user the order and the lines already
    // entered.
    if (chosen?.id === customer?.id) return;
    // The name has to go together with the customer: if it stayed after clearing, the effect above
    // would find it and put the old customer back. The order number goes too, because it belongs
    // to the former customer's orders.
    set({ customer: chosen, customerName: '', orderNo: '' });
    // What was scanned before anybody was chosen stays.
    if (customer) replaceLines([]);
  };
  // The number is kept in any case, but the lines are replaced only when the order yields some. An
  // order that gives 3 lines replaces what was there; one that gives none leaves the present lines
  // alone.
  const chooseOrder = (orderNo: string): void => {
    set({ orderNo });
    const order = orders.find((other) => numberOf(other) === orderNo);
    const taken = order ? linesOfOrder(order) : [];
    if (taken.length) replaceLines(taken);
  };
  return (
    <>
      <HeadRow>
        <TraderField party="customer" traders={customers} chosen={customer} onChange={choose} onClear={() => choose(null)} />
        <Field label={S('wholesale.related_order')}>
          <Dropdown
            label={S('wholesale.related_order')}
            width={320}
            disabled={!orders.length}
            choices={orders.map((order) => ({ value: numberOf(order), label: `${numberOf(order)} (¥${Money.format(facts(documentKinds.wholesale_order, order).total)})` }))}
            value={head.orderNo}
            onChange={chooseOrder}
          />
        </Field>
        <DayField label={S('wholesale.return_date')} day={head.date} onChange={(date) => set({ date })} />
      </HeadRow>
      <HeadRow>
        <TextField label={S('wholesale.return_reason')} placeholder={S('wholesale.return_reason_hint')} value={head.reason} onChange={(reason) => set({ reason })} />
        <TextField label={S('wholesale.remark')} placeholder={S('wholesale.remark_hint')} value={head.remark} onChange={(remark) => set({ remark })} />
      </HeadRow>
    </>
  );
});
