/*
 * Asks for one member level in a dialog and resolves with the whole level, not just its id. The
 * levels are read from storage and narrowed to the active ones, and the dialog keeps the chosen
 * id, starting from the member's current level. Confirming closes with the level found for that
 * id; cancelling closes with nothing.
 */
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { S } from '../../../l10n/localization-service';
import { MemberLevel } from '../../../models/member-level';
import { readMemberLevels } from '../../../services/members/terms/member-level-service';
import { Badge } from '../../kit/badge';
import { FailureNotice } from '../../kit/notice';
import { TickList } from '../../kit/tick-list';
import { TouchButton } from '../../kit/touch-button';
import { useStored } from '../../kit/use-stored';
import { Wheel } from '../../kit/wheel';
import { StarIcon } from '../../shell/icons';
import { DialogFrame } from '../../shell/layers/dialog-frame';
import { ask, type DialogProps } from '../../shell/layers/navigator';
import { LevelBadge } from './level-badge';
import { withPoint } from './member-levels-panel';

const grantsOf = (level: MemberLevel) => (
  <>
    <Badge color="info">
      <bdi>{MemberLevel.discountText(level)}</bdi>
    </Badge>
    <Badge color="warning">{S('member_management.points_times_long', { ratio: withPoint(level.pointsRatio) })}</Badge>
    <LevelBadge level={level} />
  </>
);

/**
 * Levels with a status other than 1 are dropped after the read. Being defined outside the
 * component, this is the same function on each render.
 */
const readActiveLevels = async (): Promise<MemberLevel[]> => (await readMemberLevels()).filter(({ status }) => status === 1);

/** Lets one of the levels be chosen that are given out; nothing where none was. */
export const showMemberLevelSelector = (currentLevelId: number | null): Promise<MemberLevel | undefined> => ask(MemberLevelSelectorDialog, { currentLevelId });

const MemberLevelSelectorDialog = observer(function MemberLevelSelectorDialog({ currentLevelId, close }: { currentLevelId: number | null } & DialogProps<MemberLevel>) {
  const { latest, reload } = useStored(['member_levels'], readActiveLevels);
  const [chosenId, choose] = useState(currentLevelId);
  const { answer: levels, error } = latest;
  // A current level that is no longer active isn't among the rows. With currentLevelId 3 and level
  // 3 switched off, nothing is ticked and the button stays disabled until another is chosen.
  const chosen = levels?.find(({ id }) => id === chosenId);
  // DialogFrame gets this function as well as the button, and the button's disabled state doesn't
  // cover that way in, so the check is repeated here.
  const confirm = (): void => {
    if (chosen) close(chosen);
  };
  const actions = (
    <>
      <TouchButton onClick={() => close()}>{S('common.cancel')}</TouchButton>
      <TouchButton kind="primary" disabled={!chosen} onClick={confirm}>
        {S('common.confirm')}
      </TouchButton>
    </>
  );
  // The levels are tested before the error, so a failure takes the place of the list only when
  // there is no answer. An empty answer still counts as one and shows the list's own empty text.
  return (
    <DialogFrame title={S('member_management.choose_level')} icon={<StarIcon size={24} />} width={560} actions={actions} onConfirm={confirm}>
      {levels ? (
        <TickList
          rows={levels}
          keyOf={({ id }) => id!}
          name={({ levelName }) => levelName}
          end={grantsOf}
          isSingle
          isTicked={(level) => level === chosen}
          onToggle={({ id }) => choose(id)}
          height={320}
          empty={S('member_management.no_active_levels')}
        />
      ) : error ? (
        <FailureNotice error={error} retry={reload} />
      ) : (
        <Wheel size={40} />
      )}
    </DialogFrame>
  );
});
