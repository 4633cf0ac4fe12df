/*
 * Edits goods that go back to a supplier. The shared document form, led by the return rule, holds
 * the head and the lines, and the dialog lays out fields that write into it. Choosing a supplier
 * decides which of its inbounds are offered, and choosing one of these fills the lines with what
 * it brought. So the supplier comes first, then the inbound, and the lines can be changed after
 * that.
 */
import { observer } from 'mobx-react-lite';
import { S } from '../../../l10n/localization-service';
import { text } from '../../../models/read-json';
import { Money } from '../../../utils/money';
import { Dropdown } from '../../kit/dropdown';
import { Field, TextField } from '../../kit/fields';
import { EditIcon, UndoIcon } from '../../shell/icons';
import { ask, type DialogProps } from '../../shell/layers/navigator';
import { DocumentDialog } from '../documents/document-dialog';
import { figureText } from '../documents/form-line';
import { ApprovalField, DayField, HeadRow, Total } from '../documents/document-head';
import { returnColumns } from '../documents/return-lines';
import { type DocumentProps, useDocumentForm } from '../documents/use-document-form';
import { usePartyDocuments } from '../parties/party-documents';
import { TraderField, useTraders } from '../parties/party-field';
import { amountOf, chooseSupplier, linesOfInbound, type ReturnForm, returnRule } from './return-form';

/**
 * As with a delivery, the dialog can't be dismissed from outside; it ends through its own close.
 */
export const editPurchaseReturn = (props: DocumentProps): Promise<void> => ask(PurchaseReturnDialog, props, { dismissible: false });

/**
 * Returns share their columns with other documents; what is given here are the titles, among them
 * the cost price, since goods go back to a supplier at what they cost.
 */
const columnsOf = (form: ReturnForm) => returnColumns(form, { name: S('inventory.product_name'), price: S('inventory.cost_price') });

const totalsOf = (form: ReturnForm) => (
  <>
    <Total label={S('wholesale.return_quantity')}>{S('documents.pieces', { count: figureText(form.quantity) })}</Total>
    <Total label={S('wholesale.return_amount')} color="danger">
      ¥{Money.format(form.amount)}
    </Total>
  </>
);

const PurchaseReturnDialog = observer(function PurchaseReturnDialog(props: DocumentProps & DialogProps<void>) {
  const { record, close } = props;
  // The rule is a constant of its module and keeps no state for a single dialog, so it is passed
  // straight in.
  const form = useDocumentForm(returnRule, props);
  const suppliers = useTraders('supplier');
  const { head, set } = form;
  // The inbounds follow the supplier's id, which is undefined until one is chosen. While the list
  // is empty the dropdown below is disabled.
  const inbounds = usePartyDocuments('getSupplierPurchaseInbounds', head.supplier?.id);
  // Stores the number and then takes over the lines of that inbound in place of those entered so
  // far.
  const chooseInbound = (inboundNo: string): void => {
    set({ inboundNo });
    // The number goes through text() here as it does in the choices, so both sides compare the
    // same string even if the server sent a number.
    const inbound = inbounds.find(({ inbound_no }) => text(inbound_no) === inboundNo);
    const taken = inbound ? linesOfInbound(inbound) : [];
    // An inbound that can't be found or has no lines leaves the present lines alone; replacing
    // them would empty the table.
    if (taken.length) form.replaceLines(taken);
  };
  return (
    <DocumentDialog
      form={form}
      title={record ? S('documents.return.edit') : S('documents.return.new')}
      icon={record ? <EditIcon /> : <UndoIcon />}
      headTitle={S('wholesale.return_basic_info')}
      head={
        <>
          <HeadRow>
            <TraderField party="supplier" traders={suppliers} chosen={head.supplier} onChange={(supplier) => chooseSupplier(form, supplier)} />
            <Field label={S('documents.return.inbound_choice')}>
              <Dropdown
                label={S('documents.return.inbound_choice')}
                width={320}
                disabled={!inbounds.length}
                choices={inbounds.map((inbound) => ({ value: text(inbound.inbound_no) ?? '', label: `${text(inbound.inbound_no) ?? ''} (¥${amountOf(inbound)})` }))}
                value={head.inboundNo}
                onChange={chooseInbound}
              />
            </Field>
            <DayField label={S('wholesale.return_date')} day={head.date} onChange={(date) => set({ date })} />
          </HeadRow>
          <HeadRow>
            <TextField label={S('wholesale.return_reason')} placeholder={S('wholesale.return_reason_hint')} value={head.reason} onChange={(reason) => set({ reason })} />
            <ApprovalField draft={S('wholesale.status_draft')} status={head.status} onChange={(status) => set({ status })} />
          </HeadRow>
        </>
      }
      linesTitle={S('wholesale.return_products')}
      columnsOf={columnsOf}
      empty={S('wholesale.select_return_products')}
      totals={totalsOf}
      onClose={close}
    >
      <HeadRow>
        <TextField label={S('documents.remark')} placeholder={S('wholesale.remark_hint')} value={head.remark} onChange={(remark) => set({ remark })} />
      </HeadRow>
    </DocumentDialog>
  );
});
