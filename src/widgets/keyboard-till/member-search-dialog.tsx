/*
 * Runs a member search inside a dialog and answers with the member who was chosen or newly
 * created. One MemberSearch object holds the text, the results and the selection; the input field,
 * the list and the scans prop all feed it, and the observer draws again when it changes. Where a
 * finished search found nobody and the trimmed text is exactly eleven digits, Enter offers to
 * create a member with that number.
 */
import { observer } from 'mobx-react-lite';
import { useEffect, useRef, useState } from 'react';
import { S } from '../../l10n/localization-service';
import type { Member } from '../../models/member';
import { searchMembers } from '../../services/members/member-lookups';
import { createMember } from '../../services/members/new-member';
import { Money } from '../../utils/money';
import { tillMessages } from '../cart/till-messages';
import { IconButton } from '../kit/icon-button';
import { Wheel } from '../kit/wheel';
import { MemberSearch } from '../members/member-search';
import { CloseIcon, SearchIcon } from '../shell/icons';
import { ask, type DialogProps } from '../shell/layers/navigator';
import { AnswerDialog } from './answer-dialog';
import { ChoiceList, ChoiceRow } from './choice-list';
import styles from './member-search-dialog.module.css';
import { KeyHints, TillDialog } from './till-dialog';

/** Finds a member by a part of phone, card or name, or makes one of a new phone number. */
export const MemberSearchDialog = observer(function MemberSearchDialog({ close }: DialogProps<Member>) {
  // Made in a lazy initializer, so that drawing again keeps the same search with its text and
  // results.
  const [state] = useState(() => new MemberSearch({ after: 300, fewest: 1, find: searchMembers }));
  const [isCreating, setCreating] = useState(false);
  const { text, results, selected, isSearching } = state;
  // Nobody has this number yet.
  const newPhone = results?.length === 0 && /^\d{11}$/.test(text.trim()) ? text.trim() : null;
  const field = useRef<HTMLInputElement>(null);
  // The cursor goes to the field on opening, so typing can begin without a tap. The cleanup
  // disposes of the search together with the dialog that owns it.
  useEffect(() => {
    field.current?.focus();
    return () => state.dispose();
  }, [state]);

  // Asks first, then creates. createMember answers either a text, which is the reason of a
  // failure, or a member, who closes the dialog; with neither, the dialog just stays open.
  const create = async (phone: string): Promise<void> => {
    const question = { title: S('keyboard.member_new'), content: S('keyboard.member_new_text', { phone }) };
    // The flag is looked at before the question, so another Enter during a running creation
    // neither asks nor creates again.
    if (isCreating || !(await ask(AnswerDialog, question))) return;
    setCreating(true);
    const made = await createMember({ phone });
    setCreating(false);
    if (typeof made === 'string') tillMessages.center(S('keyboard.member_new_failed', { reason: made }), 'red');
    else if (made) close(made);
  };
  /** The list may still be that of an earlier text: Enter only hurries then. */
  const enter = (): void => {
    // The order matters: results may be filled while a newer search is running, and closing with
    // results[selected] would then hand over somebody found by the earlier text.
    if (isSearching) void state.searchNow();
    else if (results?.length) close(results[selected]);
    else if (newPhone) void create(newPhone);
  };
  // Null and empty differ here: null means that there is no result yet and shows the general
  // prompt, a list of 2 shows the count 2, and an empty list says either that the number may be
  // created or that nobody was found.
  const status = !results ? S('keyboard.member_status') : results.length ? S('keyboard.member_found', { count: results.length }) : S(newPhone ? 'keyboard.member_may_create' : 'keyboard.member_not_found');

  // Goes through state.type like any typed text, so the search learns of the change too. Tapping
  // the button can take the focus from the field, hence it is given back.
  const clear = (): void => {
    state.type('');
    field.current?.focus();
  };
  const hints = { '↑↓': S('keyboard.hint.choose'), Enter: S('keyboard.hint.confirm'), ESC: S('keyboard.hint.close') };
  return (
    <TillDialog title={S('keyboard.member_login')} width={520} height={520} actions={<KeyHints hints={hints} />} onConfirm={enter} scans={state.searchFor}>
      <div className={styles.search}>
        <SearchIcon size={22} />
        <input ref={field} value={text} placeholder={S('keyboard.member_hint')} onChange={({ target }) => state.type(target.value)} />
        {isSearching || isCreating ? (
          <Wheel size={22} />
        ) : (
          text && (
            <IconButton aria-label={S('common.clear')} onClick={clear}>
              <CloseIcon size={20} />
            </IconButton>
          )
        )}
      </div>
      <p className={styles.status} data-empty={(text && !results?.length) || undefined}>
        {status}
      </p>
      {results?.length ? (
        <ChoiceList entries={results} selected={selected} onSelect={state.select} keyOf={({ id, memberNo }) => id ?? memberNo ?? ''} onTap={(index) => close(results[index])}>
          {({ name, phone, memberNo, balance, points }) => (
            <ChoiceRow
              badge={name.slice(0, 1) || '?'}
              title={name}
              details={`${phone ?? ''}${memberNo ? ` | ${S('keyboard.member_card')}: ${memberNo}` : ''}`}
              amount={`¥${Money.format(balance)}`}
              more={`${S('keyboard.points')}: ${Math.trunc(points)}`}
            />
          )}
        </ChoiceList>
      ) : (
        <p className={styles.nobody}>{S(text ? 'keyboard.member_no_results' : 'keyboard.member_type_first')}</p>
      )}
    </TillDialog>
  );
});
