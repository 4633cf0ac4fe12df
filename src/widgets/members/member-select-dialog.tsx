/*
 * Lets the cashier look up a member and answers the chosen one, 'none' to take the present member
 * off, or nothing when closed. Typed text, keypad and scans all feed one MemberSearch, which
 * waits, asks askForMembers and keeps the newest answer; the list is drawn from its results. Arrow
 * keys move the selection, and Enter or a tap goes through choose, where a blocked card is turned
 * away with its reason. Enter during a search starts that search at once instead of choosing from
 * old results.
 */
import { observer } from 'mobx-react-lite';
import { useEffect, useRef, useState } from 'react';
import { S } from '../../l10n/localization-service';
import type { Member } from '../../models/member';
import { blockedReason } from '../../services/members/card-validity';
import { findMembers } from '../../services/members/find-members';
import { Money } from '../../utils/money';
import { NumberKeyboard } from '../kit/number-keyboard';
import { TouchButton } from '../kit/touch-button';
import { DialogFrame } from '../shell/layers/dialog-frame';
import { CheckIcon } from '../shell/icons';
import { useKeys } from '../shell/keys/keyboard';
import { MessageBar } from '../shell/messages/message-bar';
import type { DialogProps } from '../shell/layers/navigator';
import { FacePanel } from './faces/face-panel';
import styles from './member-select-dialog.module.css';
import { MemberSearch } from './member-search';

/** "none" takes the member off the sale; without an answer everything stays. */
export type MemberChoice = Member | 'none';

/** Finds a member by phone, card or name. */
export const MemberSelectDialog = observer(function MemberSelectDialog({ currentMember = null, close }: { currentMember?: Member | null } & DialogProps<MemberChoice>) {
  // One search lives as long as the dialog, since the initializer runs only for the first render.
  // Digits need four characters, other text min(2, 4) = 2: "138" finds nobody yet, "1381" is
  // looked for 350 ms after the last key, and so is a name of two characters.
  const [state] = useState(() => new MemberSearch({ after: 350, fewest: 4, find: askForMembers }));
  const { text, selected, isSearching } = state;
  const results = state.results ?? [];
  const field = useRef<HTMLInputElement>(null);
  const list = useRef<HTMLDivElement>(null);
  // Disposing on close stops the waiting timer and makes an answer still under way count as
  // outdated.
  useEffect(() => {
    field.current?.focus();
    return () => state.dispose();
  }, [state]);
  // Keeps the row reached by arrow keys in view; 'nearest' scrolls no further than needed. The row
  // is found by its aria-current attribute, which Row must go on setting.
  useEffect(() => void list.current?.querySelector('[aria-current=true]')?.scrollIntoView({ block: 'nearest' }), [selected]);

  // Enter on an empty list arrives here with undefined and does nothing. A blocked member leaves
  // the dialog open, so that another can be picked.
  const choose = (member: Member | undefined) => {
    if (!member) return;
    const refused = blockedReason(member);
    if (refused) MessageBar.show(refused, { kind: 'error', seconds: 2 });
    else close(member);
  };
  /** What stands in the list belongs to what was typed before: while it is looked for, Enter only hurries. */
  const enter = () => (isSearching ? state.searchNow() : choose(results[selected]));
  // Both directions wrap. With three results, Down from 2 gives 3 % 3 = 0, and Up from 0 gives (0
  // || 3) - 1 = 2. The Math.max keeps Down on an empty list from computing a remainder by zero,
  // which would be NaN.
  useKeys(({ key }) => {
    if (key === 'ArrowDown') state.select((selected + 1) % Math.max(1, results.length));
    else if (key === 'ArrowUp') state.select((selected || results.length) - 1);
    else return false;
    return true;
  });

  // A scan skips the 350 ms wait through searchFor. Null results show the invitation to search, an
  // empty list shows that nobody was found, and clearing the text leads back to the invitation.
  // The keypad leaves hardware keys alone because the focused input already receives them. Two
  // members without an id are not taken for the same one, hence the null check for isCurrent.
  return (
    <DialogFrame title={S('checkout.select_member')} width={900} onConfirm={() => void enter()} scans={state.searchFor} onClose={() => close()}>
      <div className={styles.panels}>
        <div className={styles.found}>
          <input ref={field} value={text} placeholder={S('checkout.search_member_hint')} onChange={({ target }) => state.type(target.value)} />
          <div ref={list} className={styles.list}>
            {isSearching && <p>…</p>}
            {!isSearching && !results.length && <p>{S(state.results ? 'checkout.member_not_found' : 'checkout.search_member_empty')}</p>}
            {!isSearching &&
              results.map((member, index) => (
                <Row key={member.memberNo ?? member.id} member={member} isCurrent={member.id !== null && member.id === currentMember?.id} isSelected={index === selected} onChoose={() => choose(member)} />
              ))}
          </div>
        </div>
        <div className={styles.keys}>
          <NumberKeyboard
            allowDecimal={false}
            hardwareKeys={false}
            onNumberPressed={(key) => state.type(text + key)}
            onDotPressed={() => undefined}
            onBackspacePressed={() => state.type(text.slice(0, -1))}
            onClearPressed={() => state.type('')}
            onConfirmPressed={() => void state.searchNow()}
          />
          <FacePanel label={S('checkout.face_search')} hint={S('checkout.face_hint')} />
        </div>
      </div>
      {currentMember && (
        <TouchButton wide kind="danger" onClick={() => close('none')}>
          {S('members.no_member')}
        </TouchButton>
      )}
    </DialogFrame>
  );
});

/**
 * The warning tells the cashier that the list comes from this till and not from the server; the
 * members are handed on either way.
 */
async function askForMembers(text: string): Promise<readonly Member[]> {
  const { members, fromServer } = await findMembers(text);
  if (!fromServer) MessageBar.show(S('members.from_this_till'), { kind: 'warning', seconds: 2 });
  return members;
}

interface RowProps {
  member: Member;
  isCurrent: boolean;
  isSelected: boolean;
  onChoose: () => void;
}

/**
 * A blocked member's row stays a working button, so that tapping it brings up the reason. The
 * attribute data-blocked is undefined rather than false for the others, because React would write
 * false out as the text "false" and a selector for the bare attribute would match.
 */
function Row({ member, isCurrent, isSelected, onChoose }: RowProps) {
  const refused = blockedReason(member);
  return (
    <button type="button" className={styles.member} aria-current={isSelected} data-blocked={refused !== null || undefined} onClick={onChoose}>
      <span>
        <b>{member.name}</b> {refused && <em>{S(member.status === 0 ? 'members.is_barred' : 'members.has_ended')}</em>}
        <small>
          {member.phone} {S('members.points_figure', { points: member.points.toFixed(0) })}
        </small>
      </span>
      <span className={styles.money}>
        <b>{S('members.balance_figure', { amount: Money.format(member.balance) })}</b>
        <small>{S('members.parts_figure', { principal: Money.format(member.principalBalance), gift: Money.format(member.giftBalance) })}</small>
      </span>
      {isCurrent && <CheckIcon size={24} />}
    </button>
  );
}
