/*
 * Draws three columns round one CustomersState: the list of customers, the open account above a
 * number keyboard, and the panel of actions. Text from the search field and from the keyboard ends
 * in the same searchFor, which filters the rows. Confirming calls openFirst, which opens the first
 * match once the rows have loaded, while a tap on a row opens that one directly. Either way the
 * customer lands in state.selected, which the account panel is given.
 */
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { S } from '../../../l10n/localization-service';
import type { Member } from '../../../models/member';
import { phoneOf } from '../../../services/statistics/wholesale-customers';
import { Money } from '../../../utils/money';
import { Badge } from '../../../widgets/kit/badge';
import { Notice } from '../../../widgets/kit/notice';
import { NumberKeyboard } from '../../../widgets/kit/number-keyboard';
import { SearchField } from '../../../widgets/kit/section-bar';
import { Segments } from '../../../widgets/kit/tabs';
import { TouchButton } from '../../../widgets/kit/touch-button';
import { type TableColumn, VirtualTable } from '../../../widgets/kit/virtual-table';
import { PlusIcon, UserIcon } from '../../../widgets/shell/icons';
import { editCustomer } from '../../../widgets/wholesale/customers/customer-form-dialog';
import { AccountPanel } from './account-panel';
import { ActionPanel } from './action-panel';
import styles from './customer-view.module.css';
import { CustomersState } from './customers-state';

/** Who buys on a trader's terms: what they owe, and all that is done to their accounts. */
export const CustomerView = observer(function CustomerView() {
  // Made inside the initialiser, so one state lasts as long as the view does; without it every
  // render would build another.
  const [state] = useState(() => new CustomersState());
  // The function that attach returns is the effect's clean-up: on leaving, the tables are no
  // longer followed and the totals are disposed of.
  useEffect(() => state.attach(), [state]);
  // With 138 searched for, the key 5 gives 1385. Once an account was opened isSearching is false,
  // though 138 still stands in the field, and the same key starts over with 5.
  const { search, searchFor, isSearching } = state;
  return (
    <div className={styles.view}>
      <CustomerList state={state} />
      <section className={styles.middle}>
        <AccountPanel member={state.selected} />
        <div className={styles.keys} onPointerDown={(event) => event.preventDefault()}>
          <NumberKeyboard
            allowDecimal={false}
            hardwareKeys={false}
            onDotPressed={() => undefined}
            // What has opened an account gives way to the next customer's number.
            onNumberPressed={(key) => searchFor(isSearching ? search + key : key)}
            onBackspacePressed={() => searchFor(search.slice(0, -1))}
            onClearPressed={() => searchFor('')}
            onConfirmPressed={() => void state.openFirst()}
            confirmLabel={S('common.search')}
          />
        </div>
      </section>
      <ActionPanel state={state} />
    </div>
  );
});

/**
 * A function, so that the titles are looked up on each render and not once when the module loads.
 */
const columns = (): readonly TableColumn<Member>[] => [
  {
    key: 'customer',
    title: S('traders.customer'),
    width: 'minmax(0, 1fr)',
    cell: (customer) => (
      <span className={styles.customer}>
        <b>{customer.name}</b> {customer.debt > 0 && <Badge color="danger">{S('traders.debt')}</Badge>}
        <small dir="ltr">{phoneOf(customer) || '-'}</small>
      </span>
    ),
  },
  {
    key: 'debt',
    title: S('traders.debt'),
    width: '116px',
    align: 'end',
    // The debt of a member is printed as it stands, rounded to whole yuan: 12.6 reads ¥13. The
    // total in the footer is in cents and has to be converted first.
    cell: ({ debt }) => (debt > 0 ? <b className={styles.owed}>¥{debt.toFixed(0)}</b> : <span className={styles.free}>{S('traders.no_debt')}</span>),
  },
];

/**
 * The open account is recognised by its id, because a reload can put a fresh object into selected.
 * The match is compared as an object, since it is taken from these very rows.
 */
const CustomerList = observer(function CustomerList({ state }: { state: CustomersState }) {
  const { search, searchFor, owesOnly, selected, match, rows, totals } = state;
  // As long as there is no answer the footer shows dashes, so that an unknown total does not read
  // as zero.
  const figures = totals.answer;
  return (
    <section className={styles.list}>
      <SearchField value={search} placeholder={S('traders.search')} onChange={searchFor} onSearch={state.openFirst} onClear={() => searchFor('')} />
      <div className={styles.filter}>
        <Segments
          choices={[
            { value: 'all', label: S('traders.all') },
            { value: 'owing', label: S('traders.owing') },
          ]}
          value={owesOnly ? 'owing' : 'all'}
          onChange={(chosen) => state.showOwing(chosen === 'owing')}
        />
        <TouchButton kind="soft" size="small" icon={<PlusIcon size={20} />} onClick={() => editCustomer(null)}>
          {S('traders.add_customer')}
        </TouchButton>
      </div>
      <div className={styles.table}>
        <VirtualTable columns={columns()} rows={rows} rowHeight={64} isSelected={({ id }) => id === selected?.id} rowColor={(row) => (row === match ? 'var(--page)' : undefined)} onRowClick={state.select} empty={<Notice icon={<UserIcon size={44} />} title={S('traders.list_empty')} />} />
      </div>
      <footer>
        <span>
          <b>{figures?.customers ?? '-'}</b>
          {S('traders.customers')}
        </span>
        <span>
          <b>{figures?.owing ?? '-'}</b>
          {S('traders.owing')}
        </span>
        <span data-owed={!!figures?.debt || undefined}>
          <b dir="ltr">{figures ? `¥${Money.centsToYuan(figures.debt).toFixed(0)}` : '-'}</b>
          {S('traders.total_debt')}
        </span>
      </footer>
    </section>
  );
});
