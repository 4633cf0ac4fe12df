/*
 * Sets out the tabs of the member screen as a table, which the screen turns into buttons and
 * pages. An entry has either a view, drawn as a page, or a run, called at the click. The member
 * list and the batch edit are imported at once and work on the shared MembersInSight; the other
 * entries fetch their panels by dynamic import when they are needed.
 */
import type { ComponentType, ReactNode } from 'react';
import type { TextKey } from '../../l10n/text-keys';
import type { PosRights } from '../../models/pos-rights';
import { CardIcon, DownloadIcon, EditIcon, type IconProps, ReceiptIcon, ShieldIcon, StarIcon, UserIcon, WalletIcon } from '../../widgets/shell/icons';
import { LazyView, type LoadView } from '../shell/lazy-view';
import { BatchEditTab } from './batch-edit-tab';
import { MemberList } from './member-list';
import styles from './members.module.css';
import type { MembersInSight } from './members-in-sight';

interface MemberTab {
  /**
   * Also the React key of the button and of the page, so no two tabs may share one.
   */
  label: TextKey;
  Icon: ComponentType<IconProps>;
  /** The action among those of members, and what somebody lacks without it. */
  right?: readonly [action: PosRights['members'], name: TextKey];
  /** What it shows; without it the button does something instead. */
  view?: (members: MembersInSight) => ReactNode;
  /**
   * Called only where there is no view. The screen does not wait for what it returns.
   */
  run?: () => unknown;
}

/**
 * Turns a loader into a view that takes no notice of the members it is called with. It is called
 * while the table is built, not while drawing, so LazyView is given the same load function at each
 * render.
 */
const panel = (load: LoadView) => () => (
  <div className={styles.panel}>
    <LazyView load={load} />
  </div>
);

/**
 * Shared by levels, times cards and coupons. Without as const it would widen to an array of
 * strings and no longer fit the pair that right asks for. Batch editing checks the same action but
 * has its own name for the message, so it spells out its pair.
 */
const editing = ['edit', 'rights.edit_members'] as const;

/** In the order of their buttons. */
export const memberTabs: readonly MemberTab[] = [
  { label: 'member_management.member_list', Icon: UserIcon, view: (members) => <MemberList members={members} /> },
  { label: 'member_management.member_level', Icon: ShieldIcon, right: editing, view: panel(async () => (await import('../../widgets/members/terms/member-levels-panel')).MemberLevelsPanel) },
  { label: 'member_management.import_member', Icon: DownloadIcon, right: ['add', 'rights.add_members'], run: async () => (await import('../../widgets/members/import/member-import-panel')).showMemberImport() },
  { label: 'member_management.points_config', Icon: StarIcon, right: ['points', 'rights.points'], view: panel(async () => (await import('../../widgets/members/terms/points-rules-panel')).PointsRulesPanel) },
  { label: 'member_management.recharge_config', Icon: WalletIcon, right: ['recharge', 'rights.recharge'], view: panel(async () => (await import('../../widgets/members/terms/recharge-packages-panel')).RechargePackagesPanel) },
  { label: 'member_management.times_card_config', Icon: CardIcon, right: editing, view: panel(async () => (await import('../../widgets/members/times-cards/times-cards-panel')).TimesCardsPanel) },
  { label: 'member_management.coupon', Icon: ReceiptIcon, right: editing, view: panel(async () => (await import('../../widgets/members/terms/coupons-panel')).CouponsPanel) },
  { label: 'member_management.batch_edit', Icon: EditIcon, right: ['edit', 'rights.this_function'], view: (members) => <BatchEditTab members={members} /> },
];
