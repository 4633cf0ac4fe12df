/*
 * Shows the stored member levels as a table with buttons to edit and delete in each row. The panel
 * reads the levels and hands the result to PanelFrame, which decides between rows, the empty
 * notice, a failure and waiting. The number format for ratios is exported from here and shared
 * with the other views of a level, so a change to it shows there too.
 */
import { S } from '../../../l10n/localization-service';
import { MemberLevel } from '../../../models/member-level';
import { readMemberLevels } from '../../../services/members/terms/member-level-service';
import { Badge } from '../../kit/badge';
import { Notice } from '../../kit/notice';
import { TouchButton } from '../../kit/touch-button';
import { useStored } from '../../kit/use-stored';
import { type TableColumn, VirtualTable } from '../../kit/virtual-table';
import { PlusIcon, RefreshIcon, StarIcon } from '../../shell/icons';
import { editMemberLevel } from './member-level-edit-dialog';
import styles from './member-levels-panel.module.css';
import { PanelFrame } from './panel-frame';
import { deleteLevel } from './save-level';

/**
 * Built anew on each render, so the titles come in the language that S gives at that time. The
 * least widths add up to 744px, gaps aside; of the 3fr in total the name holds 1fr, which makes it
 * the widest share when there is room. minAmount must be a number: 100 is shown as ¥100.00.
 */
const columns = (): readonly TableColumn<MemberLevel>[] => [
  { key: 'name', title: S('member_management.level_name'), width: 'minmax(96px, 1fr)', cell: ({ levelName }) => <b>{levelName}</b> },
  { key: 'points', title: S('member_management.min_points'), width: 'minmax(116px, 0.3fr)', align: 'end', cell: ({ minPoints }) => S('member_management.points_amount', { points: minPoints }) },
  { key: 'amount', title: S('member_management.min_amount'), width: 'minmax(100px, 0.3fr)', align: 'end', cell: ({ minAmount }) => `¥${minAmount.toFixed(2)}` },
  { key: 'discount', title: S('member_management.discount_rate'), width: 'minmax(88px, 0.3fr)', align: 'end', cell: (level) => <b style={{ color: 'var(--primary-dark)' }}>{MemberLevel.discountText(level)}</b> },
  { key: 'ratio', title: S('member_management.points_ratio'), width: 'minmax(102px, 0.3fr)', align: 'end', cell: ({ pointsRatio }) => S('member_management.points_times', { ratio: withPoint(pointsRatio) }) },
  { key: 'status', title: S('member_management.status'), width: 'minmax(72px, 0.3fr)', align: 'center', cell: ({ status }) => <Badge color={status === 1 ? 'success' : 'grey'}>{S(status === 1 ? 'member_management.enabled' : 'member_management.disabled')}</Badge> },
  {
    key: 'actions',
    title: S('member_management.operation'),
    width: 'minmax(170px, 0.5fr)',
    // Both buttons pass the whole level as it was read, not just its id.
    cell: (level) => (
      <span className={styles.actions}>
        <TouchButton kind="soft" size="small" onClick={() => void editMemberLevel(level)}>
          {S('member_management.edit')}
        </TouchButton>
        <TouchButton kind="softDanger" size="small" onClick={() => deleteLevel(level)}>
          {S('member_management.delete')}
        </TouchButton>
      </span>
    ),
  },
];

/** 1 is "1.0", 1.25 stays. */
export const withPoint = (number: number): string => (Number.isInteger(number) ? number.toFixed(1) : String(number));

/** The shop's levels of members, each with its full editor. It fills its place. */
export function MemberLevelsPanel() {
  // This component is no observer, so MobX won't redraw it for a field of latest that is read
  // here. It passes latest on whole, and PanelFrame, which is an observer, reads the answer, the
  // error and the loading state.
  const { latest, reload } = useStored(['member_levels'], readMemberLevels);
  const actions = (
    <>
      <TouchButton size="small" icon={<RefreshIcon size={20} />} onClick={reload}>
        {S('member_management.refresh')}
      </TouchButton>
      <TouchButton kind="go" size="small" icon={<PlusIcon size={20} />} onClick={() => void editMemberLevel(null)}>
        {S('member_management.add_level')}
      </TouchButton>
    </>
  );
  // PanelFrame shows this just for an answer without rows; while it waits, or when the first read
  // failed, something else stands there.
  const empty = (
    <Notice icon={<StarIcon size={44} />} title={S('member_management.no_levels')}>
      {S('member_management.add_level_hint')}
      <br />
      {S('member_management.check_cloud_hint')}
    </Notice>
  );
  return (
    <PanelFrame icon={<StarIcon size={24} />} title={S('member_management.member_level_title')} actions={actions} list={latest} reload={reload} empty={empty}>
      {(levels) => <VirtualTable look="list" columns={columns()} rows={levels} rowHeight={60} />}
    </PanelFrame>
  );
}
