/*
 * Builds the column descriptions from which the member tables are put together, so the same cells
 * can serve different screens. Each export is a function, which looks up its titles when called
 * and, for figures and validity, picks a layout by the width available. In the tighter layout
 * related values share a column, one above the other, through Pair.
 */
import type { ReactNode } from 'react';
import { S } from '../../l10n/localization-service';
import type { Member } from '../../models/member';
import { blockedReason } from '../../services/members/card-validity';
import { Money } from '../../utils/money';
import { Badge } from '../../widgets/kit/badge';
import type { TableColumn } from '../../widgets/kit/virtual-table';
import { SmartImage } from '../../widgets/pictures/smart-image';
import { UserIcon } from '../../widgets/shell/icons';
import styles from './members.module.css';
import type { ListedMember } from './members-in-sight';

type Column = TableColumn<ListedMember>;

const yuan = (amount: number): string => `¥${Money.format(amount)}`;

/** One above the other. */
const Pair = ({ above, below }: { above: ReactNode; below: ReactNode }) => (
  <span className={styles.pair}>
    {above}
    <small>{below}</small>
  </span>
);

/**
 * One element for two cases: a member without a picture, and a picture that fails to load.
 */
const nobody = <UserIcon size={32} />;

export const photo = (): Column => ({
  key: 'photo',
  title: '',
  width: '70px',
  // The icon is also the error view, so a broken picture looks the same as none and the row keeps
  // its shape.
  cell: ({ face }) => <i className={styles.photo}>{face ? <SmartImage image={face} width={60} height={60} errorView={nobody} /> : nobody}</i>,
});

export const who = (): Column => ({
  key: 'who',
  title: S('member_management.member_info_header'),
  width: 'minmax(110px, 3fr)',
  cell: ({ name, phone }) => <Pair above={<b>{name}</b>} below={<bdi>{phone}</bdi>} />,
});

export const level = (): Column => ({
  key: 'level',
  title: S('member_management.level_column'),
  width: 'minmax(74px, 2fr)',
  // An empty level name falls back to the words for a default member, so the cell is never blank.
  cell: ({ levelName }) => <span className={styles.level}>{levelName || S('member_management.default_member')}</span>,
});

/**
 * Works both as a component and as a cell, because it takes from the row just the one property it
 * needs. Any status other than 1 is shown as disabled.
 */
const StatusBadge = ({ status }: { status: number }) => <Badge color={status === 1 ? 'success' : 'grey'}>{S(status === 1 ? 'member_management.enabled_status' : 'member_management.disabled_status')}</Badge>;

export const status = (): Column => ({ key: 'status', title: S('member_management.status'), width: '100px', align: 'center', cell: StatusBadge });

/**
 * Aligned to the end, so that the digits of a column stand below each other.
 */
const figure = (key: string, title: ReactNode, width: number, cell: Column['cell']): Column => ({ key, title, width: `${width}px`, align: 'end', cell });

/** Without room for a column each, related figures stand one above the other. */
export const figures = (isWide: boolean): readonly Column[] => {
  // Looked up once, as either layout uses them: as column titles of their own or as halves of a
  // shared one.
  const [principal, gift] = [S('member_management.principal_label'), S('member_management.gift_balance_label')];
  const [spent, times] = [S('member_management.consumption_header'), S('member_management.times_header')];
  const timesOf = ({ consumptionCount: count }: Member) => S('member_management.times', { count });
  // The wide layout has six columns, 700 pixels in all: 130 + 120 + 120 + 110 + 130 + 90. The
  // other has four with 427: 120 + 100 + 97 + 110. The keys matter beyond this function, since the
  // member list leaves out columns by key.
  return [
    figure('balance', S('member_management.balance_header'), isWide ? 130 : 120, ({ balance }) => <b className={styles.balance}>{yuan(balance)}</b>),
    ...(isWide
      ? [figure('principal', principal, 120, ({ principalBalance }) => yuan(principalBalance)), figure('gift', gift, 120, ({ giftBalance }) => yuan(giftBalance))]
      : [figure('parts', <Pair above={principal} below={gift} />, 100, ({ principalBalance, giftBalance }) => <Pair above={yuan(principalBalance)} below={yuan(giftBalance)} />)]),
    figure('points', S('member_management.points_header'), isWide ? 110 : 97, ({ points }) => <b className={styles.points}>{points.toFixed(1)}</b>),
    ...(isWide
      ? [figure('spent', spent, 130, ({ totalConsumption }) => yuan(totalConsumption)), figure('times', times, 90, timesOf)]
      : [figure('spent', <Pair above={spent} below={times} />, 110, (member) => <Pair above={yuan(member.totalConsumption)} below={timesOf(member)} />)]),
  ];
};

/**
 * Passes a status of 1 in place of the member's own, so that the marking depends on the date and
 * not on a disabled account. The first ten characters are the date: 2030-03-31T00:00:00 becomes
 * 2030-03-31. A missing or blank date reads as permanent.
 */
const Expiry = ({ cardExpiryDate }: Pick<Member, 'cardExpiryDate'>) => (
  <bdi className={blockedReason({ status: 1, cardExpiryDate }) ? styles.ended : undefined}>{cardExpiryDate?.trim().slice(0, 10) || S('member_management.set_permanent')}</bdi>
);

/** Whether the card can be used, and until when. */
export const validity = (isWide: boolean): readonly Column[] => {
  const title = S('member_management.expiry_label');
  // With room, status is a column of its own, the same one the batch table uses.
  if (isWide) return [{ key: 'expiry', title, width: '130px', align: 'center', cell: Expiry }, status()];
  // Without room, one column holds both, and the whole row is spread into each part, which picks
  // out what it needs.
  return [{ key: 'expiry', title: <Pair above={title} below={S('member_management.status')} />, width: '106px', align: 'center', cell: (member) => <Pair above={<Expiry {...member} />} below={<StatusBadge {...member} />} /> }];
};
