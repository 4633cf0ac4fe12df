/*
 * Shows a member's history as tabs, with one list mounted at a time, so the others read nothing
 * until they are chosen. Each list here hands RecordList the tables it depends on, a function that
 * reads the rows, what to show when there are none, and how to draw a row. RecordList does the
 * waiting, the failure notice and the reading again after a write. Buttons in the rows therefore
 * start a dialog or a sale and pass no result back to the list.
 */
import { observer } from 'mobx-react-lite';
import { type ComponentType, useState } from 'react';
import { S } from '../../../l10n/localization-service';
import type { TextKey } from '../../../l10n/text-keys';
import type { Member } from '../../../models/member';
import { MemberTimesCard } from '../../../models/member-times-card';
import { balanceChangesOf, type BalanceChange, type PointsChange, pointsChangesOf, type Purchase, purchasesOf, timesCardsOf, type TimesCardUse, timesCardUsesOf } from '../../../services/members/member-records';
import { keptChange } from '../../../services/members/money/sale-moves';
import { Money } from '../../../utils/money';
import { Badge, type BadgeColor } from '../../kit/badge';
import { Notice } from '../../kit/notice';
import { TouchButton } from '../../kit/touch-button';
import { OrderDetailDialog } from '../../orders/order-detail-dialog';
import { methodName } from '../../orders/order-look';
import { PlusIcon, ReceiptIcon, StarIcon, WalletIcon } from '../../shell/icons';
import { sellTimesCardTo, takeUseFrom } from '../times-cards/times-card-buttons';
import { ClaimedGifts, GiftsToFetch } from './member-gifts';
import { Change, Minute, RecordList } from './record-list';
import styles from './records.module.css';

/** Of one member: a list never changes to another's. */
interface ListProps {
  member: Member;
}

/**
 * This runs while the module loads, before the lists below are reached. It works because they are
 * function declarations, which are hoisted; turned into const arrows they would throw here. The
 * first entry is the tab that opens at the start.
 */
const tabs: readonly { label: TextKey; List: ComponentType<ListProps> }[] = [
  { label: 'member_management.detail_consumption_tab', List: Purchases },
  { label: 'member_management.detail_my_times_card', List: TimesCards },
  { label: 'member_management.detail_times_card_usage', List: TimesCardUses },
  { label: 'member_management.detail_my_gifts', List: GiftsToFetch },
  { label: 'member_management.detail_claim_records', List: ClaimedGifts },
  { label: 'member_management.detail_balance_tab', List: BalanceChanges },
  { label: 'member_management.detail_points_tab', List: PointsChanges },
];

/** What the till knows of a member's past, a tab for each kind. */
export const MemberRecordsPanel = observer(function MemberRecordsPanel({ member }: ListProps) {
  // The state holds the tab object itself and aria-selected compares by identity, which works
  // because tabs is built once, outside the component.
  const [open, setOpen] = useState(tabs[0]!);
  return (
    <section className={styles.panel}>
      <div className={styles.tabs} role="tablist">
        {tabs.map((tab) => (
          <button type="button" key={tab.label} role="tab" aria-selected={tab === open} onClick={() => setOpen(tab)}>
            {S(tab.label)}
          </button>
        ))}
      </div>
      <open.List key={open.label} member={member} />
    </section>
  );
});

/**
 * The satisfies clause ties the keys to the states of a purchase: a new state does not compile
 * until it has a colour and a text here.
 */
const states = {
  paid: ['success', 'member_management.status_paid'],
  refunded: ['danger', 'member_management.status_refunded'],
  unpaid: ['warning', 'member_management.status_unpaid'],
} as const satisfies Record<Purchase['state'], [BadgeColor, TextKey]>;

/** Sales and visits on a times card, as they followed each other. */
function Purchases({ member }: ListProps) {
  const read = async (): Promise<(Purchase | TimesCardUse)[]> => {
    // Both are read together, and if either fails the whole read fails, so a list with half its
    // rows is never shown as complete.
    const [bought, used] = await Promise.all([purchasesOf(member), timesCardUsesOf(member)]);
    // Newest first. A row without a time counts as -1, just before 1970, and so sinks to the end;
    // on equal times sales stay ahead of visits, because the sort is stable. The cut comes after
    // the merge: 40 sales and 30 visits leave the newest 50 of the 70, whichever kind they are.
    return [...bought, ...used].toSorted((one, other) => (other.time?.getTime() ?? -1) - (one.time?.getTime() ?? -1)).slice(0, 50);
  };
  // Having an orderNo is what tells a sale from a visit. Both kinds of row must draw five cells,
  // one for each of the five tracks.
  return (
    <RecordList tables={['orders', 'times_card_consumption']} read={read} columns="minmax(0, 1fr) 64px 84px auto 72px" empty={<Notice icon={<ReceiptIcon size={36} />} title={S('member_management.no_orders')} />}>
      {(row, index) => ('orderNo' in row ? <PurchaseRow key={index} purchase={row} /> : <VisitRow key={index} use={row} />)}
    </RecordList>
  );
}

function PurchaseRow({ purchase: { orderNo, time, quantity, method, amount, state } }: { purchase: Purchase }) {
  const [color, text] = states[state];
  return (
    <button type="button" className={styles.row} onClick={() => void OrderDetailDialog.show(orderNo)}>
      <span className={styles.two}>
        <b data-color="link">{orderNo}</b>
        <small><Minute time={time} /></small>
      </span>
      <span>{S('member_management.pieces', { count: quantity })}</span>
      <span>{methodName(method)}</span>
      <b className={styles.end}>¥{Money.format(amount)}</b>
      <Badge color={color}>{S(text)}</Badge>
    </button>
  );
}

/**
 * A visit has no amount of its own, so a dash fills that cell and keeps the badge in the last
 * track. The name falls back from the card to the product, then to a general word.
 */
const VisitRow = ({ use: { cardName, productName, times, time } }: { use: TimesCardUse }) => (
  <div className={styles.row}>
    <span className={styles.two}>
      <b>{cardName ?? productName ?? S('member_management.times_card_default')}</b>
      <small><Minute time={time} /></small>
    </span>
    <span>{S('member_management.times', { count: times })}</span>
    <span>{S('member_management.times_card_default')}</span>
    <span className={styles.end}>-</span>
    <Badge color="info">{S('member_management.used_status')}</Badge>
  </div>
);

function TimesCards({ member }: ListProps) {
  const empty = (
    <Notice icon={<WalletIcon size={36} />} title={S('member_management.no_times_cards')}>
      <TouchButton kind="primary" size="small" icon={<PlusIcon size={20} />} onClick={() => void sellTimesCardTo(member)}>
        {S('member_management.purchase_times_card')}
      </TouchButton>
    </Notice>
  );
  // Without columns RecordList sets the cards side by side. They are keyed by id rather than by
  // index, so each TimesCard stays with its own card when the order shifts.
  return (
    <RecordList tables={['member_times_cards', 'member_times_card_config']} read={() => timesCardsOf(member)} empty={empty}>
      {(card) => <TimesCard key={card.id} card={card} member={member} />}
    </RecordList>
  );
}

function TimesCard({ card, member }: { card: MemberTimesCard } & ListProps) {
  const { cardName, remainingTimes, totalTimes, expiryDate } = card;
  const isUsable = MemberTimesCard.isUsable(card);
  // Usable is asked first, so a card that has 3 of 10 times left but may not be used turns to
  // warning, and one with 0 left that is not usable is grey. The same isUsable decides whether the
  // button to take a use is drawn.
  const color = isUsable ? 'success' : remainingTimes > 0 ? 'warning' : 'grey';
  // Ten characters of the expiry are kept, so "2026-12-23 18:04" shows as "2026-12-23". Both null
  // and empty text read as permanent, which is why the fallback uses || and not ??.
  return (
    <div className={styles.card} data-color={color}>
      <b>{cardName}</b>
      <span className={styles.left}>
        <strong>{remainingTimes}</strong> / {S('member_management.times', { count: totalTimes })}
      </span>
      <Badge color={color}>{MemberTimesCard.statusText(card)}</Badge>
      <small>{expiryDate?.slice(0, 10) || S('member_management.permanent')}</small>
      {isUsable && (
        <TouchButton kind="soft" size="small" onClick={() => void takeUseFrom(member, card)}>
          {S('member_management.use_btn')}
        </TouchButton>
      )}
    </div>
  );
}

/**
 * The rows come from the same reader as the visits among the purchases, but here they are not
 * mixed with sales or cut to 50, and the product has a cell to itself.
 */
function TimesCardUses({ member }: ListProps) {
  const empty = (
    <Notice icon={<WalletIcon size={36} />} title={S('member_management.no_usage_records')}>
      {S('member_management.no_usage_records_hint')}
    </Notice>
  );
  return (
    <RecordList tables={['times_card_consumption', 'member_times_cards']} read={() => timesCardUsesOf(member)} columns="minmax(0, 1fr) 72px minmax(0, 1fr)" empty={empty}>
      {({ cardName, productName, times, time }, index) => (
        <div key={index} className={styles.row}>
          <span className={styles.two}>
            <b>{cardName ?? S('member_management.times_card_default')}</b>
            <small><Minute time={time} /></small>
          </span>
          <b className={styles.end} data-color="low">
            -{S('member_management.times', { count: times })}
          </b>
          <span className={styles.end}>{productName ?? S('member_management.times_card_consume')}</span>
        </div>
      )}
    </RecordList>
  );
}

/**
 * Keyed by the type as it is stored, which is free text: a lookup can find nothing, and callers
 * have to allow for that.
 */
const balanceKinds: Readonly<Record<string, [BadgeColor, TextKey]>> = {
  recharge: ['success', 'member_management.balance_recharge'],
  consume: ['warning', 'member_management.balance_consume'],
  refund: ['info', 'member_management.balance_refund'],
  adjust: ['grey', 'member_management.balance_adjust'],
  cashback: ['success', 'member_management.balance_cashback'],
  change_deposit: ['success', 'member_management.balance_change_deposit'],
};

const balanceParts: Readonly<Record<string, TextKey>> = { principal: 'member_management.balance_principal', gift: 'member_management.balance_gift' };

/** Older tills wrote kept change down as a purchase. */
const kindOf = ({ type, description }: BalanceChange) => balanceKinds[description.includes(keptChange) ? 'change_deposit' : type];

function BalanceChanges({ member }: ListProps) {
  const empty = (
    <Notice icon={<WalletIcon size={36} />} title={S('member_management.no_balance_records')}>
      {S('member_management.no_balance_records_hint')}
    </Notice>
  );
  return (
    <RecordList tables={['balance_details']} read={() => balanceChangesOf(member)} columns="auto auto minmax(0, 1fr) auto auto auto" empty={empty}>
      {(row, index) => {
        // A type with no entry gets a grey badge with the stored word itself, since a null text
        // makes the badge fall back to row.type. kindOf looks at the description first, so a row
        // that mentions kept change is shown as such whatever its type says.
        const [color, text] = kindOf(row) ?? ['grey', null];
        // An unknown part is likewise shown as it is stored.
        const part = balanceParts[row.part];
        return (
          <div key={index} className={styles.row}>
            <Badge color={color}>{text ? S(text) : row.type}</Badge>
            <small>{part ? S(part) : row.part}</small>
            <b>{row.description || '-'}</b>
            <small className={styles.end}><Minute time={row.time} /></small>
            <Change change={row.change} decimals={2} />
            <small className={styles.end}>{S('member_management.balance_after', { amount: Money.format(row.after) })}</small>
          </div>
        );
      }}
    </RecordList>
  );
}

/**
 * Manual and refund are settled before the sign is looked at, so a manual change of -20 is still
 * manual. For an order the sign decides: -20 is spent, 20 is earned, and 0 counts as earned.
 */
function pointsKind({ source, change }: PointsChange): [BadgeColor, TextKey] {
  if (source === 'manual') return ['grey', 'member_management.points_manual'];
  if (source === 'refund') return ['info', 'member_management.points_refunded'];
  if (source === 'order') return change < 0 ? ['warning', 'member_management.points_spent'] : ['success', 'member_management.points_earned'];
  // Whatever other source is stored ends here, named by its sign alone, so an unknown source still
  // gets a badge.
  return change < 0 ? ['warning', 'member_management.points_taken'] : ['success', 'member_management.points_added'];
}

function PointsChanges({ member }: ListProps) {
  const empty = (
    <Notice icon={<StarIcon size={36} />} title={S('member_management.no_points_records')}>
      {S('member_management.no_points_records_hint')}
    </Notice>
  );
  // Points carry one decimal, in the change as in the total after it: 12 reads "12.0". Money in
  // the balance list has two.
  return (
    <RecordList tables={['member_points_records']} read={() => pointsChangesOf(member)} columns="auto minmax(0, 1fr) auto auto auto" empty={empty}>
      {(row, index) => {
        const [color, text] = pointsKind(row);
        return (
          <div key={index} className={styles.row}>
            <Badge color={color}>{S(text)}</Badge>
            <b>{row.description || '-'}</b>
            <small className={styles.end}><Minute time={row.time} /></small>
            <Change change={row.change} decimals={1} />
            <small className={styles.end}>{S('member_management.balance_after', { amount: row.after.toFixed(1) })}</small>
          </div>
        );
      }}
    </RecordList>
  );
}
