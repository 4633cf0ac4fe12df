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
import { PanelFrame } from './panel-frame';
import { deleteLevel } from './save-level';

const columns = (): readonly TableColumn<MemberLevel>[] => [
  { key: 'name', title: S('member_management.level_name'), width: 'minmax(0, 1fr)', cell: ({ levelName }) => <b>{levelName}</b> },
  { key: 'points', title: S('member_management.min_points'), width: '150px', align: 'end', cell: ({ minPoints }) => S('member_management.points_amount', { points: minPoints }) },
  { key: 'amount', title: S('member_management.min_amount'), width: '140px', align: 'end', cell: ({ minAmount }) => `¥${minAmount.toFixed(2)}` },
  { key: 'discount', title: S('member_management.discount_rate'), width: '120px', align: 'end', cell: (level) => <b style={{ color: 'var(--primary-dark)' }}>{MemberLevel.discountText(level)}</b> },
  { key: 'ratio', title: S('member_management.points_ratio'), width: '130px', align: 'end', cell: ({ pointsRatio }) => S('member_management.points_times', { ratio: withPoint(pointsRatio) }) },
  { key: 'status', title: S('member_management.status'), width: '110px', align: 'center', cell: ({ status }) => <Badge color={status === 1 ? 'success' : 'grey'}>{S(status === 1 ? 'member_management.enabled' : 'member_management.disabled')}</Badge> },
  {
    key: 'actions',
    title: S('member_management.operation'),
    width: '236px',
    cell: (level) => (
      <span style={{ display: 'flex', gap: 4 }}>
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
