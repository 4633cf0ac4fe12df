/*
 * Lets the cashier choose one of a member's usable times cards and takes a use off it. The dialog
 * keeps the id of the chosen card, finds the card in the latest reading, and leaves the use itself
 * and the messages about it to takeUse. What takeUse answers decides whether the dialog closes and
 * with which answer.
 */
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { S } from '../../../l10n/localization-service';
import type { Member } from '../../../models/member';
import { MemberTimesCard } from '../../../models/member-times-card';
import { timesCardsOf } from '../../../services/members/member-records';
import { FailureNotice, Notice } from '../../kit/notice';
import { TouchButton } from '../../kit/touch-button';
import { useStored } from '../../kit/use-stored';
import { Wheel } from '../../kit/wheel';
import { CardIcon, CheckIcon } from '../../shell/icons';
import { DialogFrame } from '../../shell/layers/dialog-frame';
import { ask, type DialogProps } from '../../shell/layers/navigator';
import { CardHolder } from './card-holder';
import { takeUse } from './take-use';
import styles from './times-cards.module.css';

interface UseQuestion {
  member: Member;
  /** Chosen from the start. */
  card?: MemberTimesCard;
}

/** Takes a use off one of a member's times cards. Answers true once it is taken. */
export const showTimesCardConsumptionDialog = (member: Member, card?: MemberTimesCard): Promise<true | undefined> => ask(TimesCardConsumptionDialog, { member, card }, { name: 'TimesCardConsumptionDialog' });

const TimesCardConsumptionDialog = observer(function TimesCardConsumptionDialog({ member, card: given, close }: UseQuestion & DialogProps<true>) {
  // Only usable cards get into the list, so one that is no longer usable is gone after the next
  // reading.
  const { latest, reload } = useStored(['member_times_cards', 'member_times_card_config'], async () => (await timesCardsOf(member)).filter(MemberTimesCard.isUsable));
  const [chosenId, choose] = useState(given?.id ?? null);
  const [isBusy, setBusy] = useState(false);
  const cards = latest.answer;
  // Looked up by id at each rendering, so the counts shown are those last read. A card given from
  // the start that is not in the list leaves nothing chosen, and the use button stays disabled.
  const chosen = cards?.find(({ id }) => id === chosenId);
  const confirm = async (): Promise<void> => {
    // Keeps a further press from taking another use while one is under way; the card buttons are
    // disabled for that time too.
    if (!chosen || isBusy) return;
    setBusy(true);
    const outcome = await takeUse(member, chosen);
    setBusy(false);
    // A refusal keeps the dialog open, so another card can be chosen. An unknown outcome closes it
    // with undefined instead of true, so the caller does not report a success.
    if (outcome !== 'refused') close(outcome === 'done' || undefined);
  };
  const actions = (
    <>
      <TouchButton onClick={() => close()}>{S('common.cancel')}</TouchButton>
      <TouchButton kind="go" disabled={!chosen} busy={isBusy} onClick={confirm}>
        {S('times_cards.use')}
      </TouchButton>
    </>
  );
  const nothing = (): React.ReactNode => {
    // An answer without cards means that none is usable. With no answer at all, the reading has
    // either failed, which offers a retry, or is still going on.
    if (cards) return <Notice icon={<CardIcon size={44} />} title={S('times_cards.none_usable')} />;
    return latest.error ? <FailureNotice error={latest.error} retry={reload} /> : <Wheel size={40} />;
  };
  // The preview shows the count after the use and before anything is taken: a card with 5 uses
  // left shows 4.
  return (
    <DialogFrame title={S('times_cards.use_title')} icon={<CardIcon size={26} />} width={760} actions={actions} onClose={() => close()}>
      <div className={styles.use}>
        <CardHolder member={member} />
        <span>{S('times_cards.choose')}</span>
        {cards?.length ? (
          <div className={styles.cards}>
            {cards.map((card) => (
              <button type="button" key={card.id} className={styles.card} aria-pressed={card === chosen} disabled={isBusy} onClick={() => choose(card.id)}>
                <b>
                  <span>{card.cardName}</span>
                  {card === chosen && <CheckIcon size={20} />}
                </b>
                <strong>
                  {card.remainingTimes} <small>/ {S('member_management.times', { count: card.totalTimes })}</small>
                </strong>
                <small>{MemberTimesCard.statusText(card)}</small>
              </button>
            ))}
          </div>
        ) : (
          <div className={styles.nothing}>{nothing()}</div>
        )}
        {chosen && <p className={styles.preview}>{S('times_cards.preview', { name: chosen.cardName, count: chosen.remainingTimes - 1 })}</p>}
      </div>
    </DialogFrame>
  );
});
