/*
 * Lets a word be put together by text field or number pad, both writing to the one text in
 * MembersInSight, and sends it to that store's search. Pad and face panel wait for useStage, which
 * is given 0 while the list loads. The wide button depends on the text: it searches when there is
 * some and adds a new member when there is none. While a search runs, a status message is drawn as
 * well.
 */
import { observer } from 'mobx-react-lite';
import { S } from '../../l10n/localization-service';
import { NumberKeyboard } from '../../widgets/kit/number-keyboard';
import { SearchField } from '../../widgets/kit/section-bar';
import { TouchButton } from '../../widgets/kit/touch-button';
import { useStage } from '../../widgets/kit/use-stage';
import { Wheel } from '../../widgets/kit/wheel';
import { FacePanel } from '../../widgets/members/faces/face-panel';
import { SearchIcon, UserPlusIcon } from '../../widgets/shell/icons';
import { useKeys } from '../../widgets/shell/keys/keyboard';
import { isTextField } from '../../widgets/shell/keys/text-field';
import { addMember } from './member-actions';
import styles from './members.module.css';
import type { MembersInSight } from './members-in-sight';

/** Finds members by what is typed, scanned, or shown to the camera. */
export const MemberSearchPanel = observer(function MemberSearchPanel({ members }: { members: MembersInSight }) {
  // The store binds its methods, so type and search still work when taken off it. search() takes
  // the text the store holds at that moment, while search('') lists all members again. In the key
  // handler, void search() gives undefined and the comma then passes on true, so the handler
  // answers true just for an Enter in a text field.
  const { text, type, search, isSearching } = members;
  // The keypad leaves the Enter of a text field alone.
  useKeys(({ key, target }) => key === 'Enter' && isTextField(target) && (void search(), true));
  // The rows come first.
  const isHere = useStage(members.list.isLoading ? 0 : 1) > 0;
  // The store is given the whole new text with each key, not the key alone: with 12 typed, a 3
  // sends 123 and backspace sends 1. Backspace on an empty text leaves it empty. The function from
  // remember holds the text of this render and puts it back when called.
  return (
    <aside className={styles.search}>
      <div className={styles.field}>
        <SearchField value={text} placeholder={S('member_management.search_hint')} onChange={type} onSearch={search} onClear={() => search('')} />
      </div>
      <div className={styles.keys}>
        {isHere && (
          <NumberKeyboard
            allowDecimal={false}
            onDotPressed={() => undefined}
            onNumberPressed={(key) => type(text + key)}
            onBackspacePressed={() => type(text.slice(0, -1))}
            onClearPressed={() => void search('')}
            remember={() => () => type(text)}
            onConfirmPressed={() => void search()}
          />
        )}
      </div>
      {text ? (
        <TouchButton wide className={styles.go} icon={<SearchIcon size={22} />} onClick={() => search()}>
          {S('common.search')}
        </TouchButton>
      ) : (
        <TouchButton wide className={styles.go} icon={<UserPlusIcon size={22} />} onClick={addMember}>
          {S('member_management.add_new')}
        </TouchButton>
      )}
      <div className={styles.face}>{isHere && <FacePanel label={S('member_management.face_search_btn')} hint={S('member_management.face_search_hint')} />}</div>
      {isSearching && (
        <div className={styles.searching} role="status">
          <p>
            <Wheel size={40} />
            {S('member_management.searching')}
          </p>
        </div>
      )}
    </aside>
  );
});
