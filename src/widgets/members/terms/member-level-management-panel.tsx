/*
 * Shows the stored member levels as a column of buttons beside a pane with the terms of the chosen
 * one. The component keeps just the chosen id and looks the level up in the latest answer when it
 * renders, so the pane follows a fresh read. Adding, editing, making default and deleting are
 * handed to dialogs and services and don't write to this state. The functions at the end turn a
 * level's flags and amounts into the rows that the pane prints.
 */
import { observer } from 'mobx-react-lite';
import { type ReactNode, useState } from 'react';
import { currentId } from '../../../database/database-helper';
import { S } from '../../../l10n/localization-service';
import type { TextKey } from '../../../l10n/text-keys';
import { MemberLevel } from '../../../models/member-level';
import { MemberLevelService, readMemberLevels } from '../../../services/members/terms/member-level-service';
import { shared } from '../../../utils/registry';
import { Badge } from '../../kit/badge';
import { Notice } from '../../kit/notice';
import { Panel } from '../../kit/panel';
import { TouchButton } from '../../kit/touch-button';
import { useStored } from '../../kit/use-stored';
import { EditIcon, PlusIcon, RefreshIcon, StarIcon, TrashIcon } from '../../shell/icons';
import { confirm } from '../../shell/layers/confirm';
import { MessageBar } from '../../shell/messages/message-bar';
import { attemptChange } from './attempt-change';
import { LevelBadge, levelColor } from './level-badge';
import { editLevelTerms } from './level-terms-dialog';
import styles from './member-level-management-panel.module.css';
import { withPoint } from './member-levels-panel';
import { PanelFrame } from './panel-frame';
import { deleteLevel } from './save-level';

/** The section of the settings with the shop's levels: a list, and all that the chosen one grants. */
export const MemberLevelManagementPanel = observer(function MemberLevelManagementPanel() {
  const { latest, reload } = useStored(['member_levels'], readMemberLevels);
  const [chosenId, choose] = useState<number | null>(null);
  // The kept id goes through currentId first, so compare with its result and not with chosenId
  // itself. With no answer yet, or once the level has left the list, this is undefined and the
  // notice stands in place of the details.
  const chosen = latest.answer?.find(({ id }) => id === currentId('member_levels', chosenId));
  // The dialog for a new level gets null and the number of levels listed: 3 with three of them, 0
  // while nothing has been read. Both buttons show an icon alone, so aria-label is what names them
  // to a screen reader.
  const actions = (
    <>
      <TouchButton size="small" icon={<RefreshIcon size={20} />} aria-label={S('common.refresh')} onClick={reload} />
      <TouchButton kind="go" size="small" icon={<PlusIcon size={20} />} aria-label={S('member_management.add_level')} onClick={() => void editLevelTerms(null, latest.answer?.length ?? 0)} />
    </>
  );
  // PanelFrame passes on the same array in which chosen was found, so comparing objects is enough
  // to mark the pressed button.
  return (
    <div className={styles.panes}>
      <PanelFrame icon={<StarIcon size={24} />} title={S('member_management.member_level_title')} actions={actions} list={latest} reload={reload} empty={<Notice icon={<StarIcon size={44} />} title={S('member_management.no_member_levels')} />}>
        {(levels) => (
          <div className={styles.levels}>
            {levels.map((level) => (
              <button type="button" key={level.id} aria-pressed={level === chosen} onClick={() => choose(level.id)}>
                <LevelBadge level={level} />
                <span>
                  <b>{level.levelName}</b>
                  <small>
                    <bdi>{MemberLevel.discountText(level)}</bdi>
                  </small>
                </span>
                {level.isDefault === 1 && <Badge color="warning">{S('member_management.default_level')}</Badge>}
                <Badge color={level.status === 1 ? 'success' : 'danger'}>{S(level.status === 1 ? 'member_management.enabled' : 'member_management.disabled')}</Badge>
              </button>
            ))}
          </div>
        )}
      </PanelFrame>
      {chosen ? <LevelDetails level={chosen} /> : <Notice icon={<StarIcon size={44} />} title={S('member_management.choose_level_to_see')} />}
    </div>
  );
});

/**
 * A level that is the default already ends in a warning, before any question is asked or anything
 * is written. Otherwise the change waits for a yes.
 */
async function makeDefault(level: MemberLevel): Promise<void> {
  const { id, levelName: name, isDefault } = level;
  if (isDefault === 1) return MessageBar.show(S('member_management.is_default_already'), { kind: 'warning' });
  if (!(await confirm({ title: S('member_management.set_default_level'), content: S('member_management.set_default_question', { name }) }))) return;
  // The call is wrapped in a function so that attemptChange is the one to start it. The id! relies
  // on the level having been stored, and so having an id.
  await attemptChange(() => shared(MemberLevelService).setDefaultLevel(id!), { done: S('member_management.default_level_set', { name }), failed: S('member_management.set_default_failed') });
}

function LevelDetails({ level }: { level: MemberLevel }) {
  const actions = (
    <>
      <TouchButton size="small" icon={<EditIcon size={20} />} onClick={() => void editLevelTerms(level, 0)}>
        {S('common.edit')}
      </TouchButton>
      <TouchButton size="small" icon={<StarIcon size={20} />} onClick={() => makeDefault(level)}>
        {S('member_management.set_default_level')}
      </TouchButton>
      <TouchButton kind="softDanger" size="small" icon={<TrashIcon size={20} />} onClick={() => deleteLevel(level)}>
        {S('member_management.delete')}
      </TouchButton>
    </>
  );
  // Titles and labels serve as React keys too, so a title must be unique among the groups and a
  // label within its group.
  return (
    <Panel title={level.levelName} actions={actions} color={levelColor(level)}>
      <div className={styles.boxes}>
        {detailsOf(level).map(([title, rows]) => (
          <dl key={title}>
            <h3>{S(title)}</h3>
            {rows.map(([label, value]) => (
              <div key={label}>
                <dt>{S(label)}</dt>
                <dd>
                  <bdi>{value}</bdi>
                </dd>
              </div>
            ))}
          </dl>
        ))}
      </div>
    </Panel>
  );
}

type Row = readonly [label: TextKey, value: ReactNode];

/**
 * Titles and labels stay keys for LevelDetails to translate, while values are ready to print. An
 * empty code becomes a dash, a least amount of 99.5 becomes ¥99.50 and a points ratio of 2 goes in
 * as 2.0. minAmount and minBalance must be numbers, since toFixed can't be called on null.
 */
function detailsOf(level: MemberLevel): readonly (readonly [title: TextKey, rows: readonly Row[]])[] {
  return [
    [
      'member_management.basic_settings',
      [
        ['member_management.level_name_label', level.levelName],
        ['member_management.level_code', level.levelCode || '-'],
        ['member_management.discount_rate', MemberLevel.discountText(level)],
        ['member_management.points_ratio', S('member_management.points_times', { ratio: withPoint(level.pointsRatio) })],
        ['member_management.enable_member_price', S(level.enableMemberPrice === 1 ? 'member_management.yes' : 'member_management.no')],
      ],
    ],
    [
      'member_management.upgrade_terms',
      [
        ['member_management.min_points', level.minPoints],
        ['member_management.min_amount', `¥${level.minAmount.toFixed(2)}`],
        ['member_management.min_balance', `¥${level.minBalance.toFixed(2)}`],
      ],
    ],
    [
      'member_management.cashback_settings',
      [
        ['member_management.principal_cashback', cashback(level.principalCashbackEnabled, level.principalCashbackType, level.principalCashbackValue)],
        ['member_management.gift_cashback', cashback(level.giftCashbackEnabled, level.giftCashbackType, level.giftCashbackValue)],
      ],
    ],
    [
      'member_management.consumption_settings',
      [
        ['member_management.consumption_ratio', consumptionRatio(level)],
        ['member_management.consumption_limit', consumptionLimit(level)],
      ],
    ],
  ];
}

/**
 * A function and not a constant, so the text is looked up when a row is built and not once as the
 * module loads.
 */
const off = (): string => S('member_management.not_enabled');

/**
 * The flag is a number, and anything but 1 counts as off, whatever type and value hold. A value of
 * 5 reads 5.0% for 'percentage' and ¥5.0 for any other type, so a further type would be shown as
 * yuan until it gets a case here.
 */
function cashback(isEnabled: number, type: string, value: number): string {
  if (isEnabled !== 1) return off();
  return type === 'percentage' ? `${withPoint(value)}%` : `¥${withPoint(value)}`;
}

const consumptionRatio = ({ consumptionRatioEnabled: isEnabled, principalConsumptionValue: principal, giftConsumptionValue: gift }: MemberLevel): string =>
  isEnabled === 1 ? S('member_management.consumption_ratio_text', { principal: withPoint(principal), gift: withPoint(gift) }) : off();

/**
 * The keys are the words stored in limitPeriod, so they must match those and not the translated
 * text.
 */
const periods: Readonly<Record<string, TextKey>> = { daily: 'member_management.daily', weekly: 'member_management.weekly', monthly: 'member_management.monthly' };

function consumptionLimit({ consumptionLimitEnabled: isEnabled, limitPeriod, singleLimitAmount: amount }: MemberLevel): string {
  if (isEnabled !== 1) return off();
  // A period that isn't in the table gives undefined here, and the stored word is then shown as it
  // is: 'yearly' would appear as yearly.
  const period = periods[limitPeriod];
  return S('member_management.consumption_limit_text', { period: period ? S(period) : limitPeriod, amount: withPoint(amount) });
}
