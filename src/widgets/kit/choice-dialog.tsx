import { useEffect, useRef, useState } from 'react';
import { S } from '../../l10n/localization-service';
import { KeyboardIcon } from '../shell/icons';
import { allowSystemKeyboard } from '../shell/keys/system-keyboard-gate';
import { DialogFrame } from '../shell/layers/dialog-frame';
import { ask, type DialogProps } from '../shell/layers/navigator';
import styles from './choice-dialog.module.css';
import fields from './fields.module.css';
import { TouchButton } from './touch-button';
import { VirtualKeyboardManager } from './virtual-keyboard';
import { wholeNameFirst } from './whole-name-first';

interface Choice {
  /** Tells those of one name apart. */
  id?: number | null;
  name: string;
  mnemonic: string;
}

interface Question<Item extends Choice> {
  title: string;
  searchHint: string;
  nothingFound: string;
  choices: readonly Item[];
  /** The name of the one that is chosen now. */
  chosen: string | null;
  /** What it is chosen for. */
  note?: string;
  /** Stand in front of the others while nothing is searched for. */
  fixed?: readonly Item[];
  /** Tells how many there are, or were found. */
  count?: (found: number, isSearched: boolean) => string;
  /** The search has the cursor from the start. Enter takes the first that is found. */
  searchesFirst?: boolean;
  /** A tap then only marks a choice; the button that says this answers it. */
  confirmLabel?: string;
}

/** Lets one of many be chosen, found by its name or its mnemonic code. */
export const chooseOne = <Item extends Choice>(question: Question<Item>): Promise<Item | undefined> => ask(ChoiceDialog<Item>, question, { name: 'ChoiceDialog' });

function ChoiceDialog<Item extends Choice>({ title, searchHint, nothingFound, choices, chosen, note, fixed, count, searchesFirst, confirmLabel, close }: Question<Item> & DialogProps<Item>) {
  const [text, setText] = useState('');
  const [marked, mark] = useState<Item | null>(null);
  const search = useRef<HTMLDivElement>(null);
  useEffect(() => VirtualKeyboardManager.hide, []);
  const searched = text.trim().toLowerCase();
  const matches = choices.filter(({ name, mnemonic }) => [name, mnemonic].some((words) => words.toLowerCase().includes(searched)));
  const found = wholeNameFirst(matches, searched, ({ name }) => name);
  const shown = searched ? found : [...(fixed ?? []), ...found];
  const first = searched ? found[0] : undefined;
  const confirm = (): void => {
    if (shown.length) close(marked ?? first ?? [...(fixed ?? []), ...choices].find(({ name }) => name === chosen));
  };
  const type = (typed: string): void => {
    setText(typed);
    mark(null);
  };
  const actions = confirmLabel && (
    <>
      <TouchButton onClick={() => close()}>{S('common.cancel')}</TouchButton>
      <TouchButton kind="primary" onClick={confirm}>
        {confirmLabel}
      </TouchButton>
    </>
  );
  return (
    <DialogFrame title={title} width={1088} actions={actions} onConfirm={confirmLabel || searched ? confirm : undefined}>
      {note && <p className={styles.note}>{note}</p>}
      <div ref={search} className={styles.search}>
        <input ref={allowSystemKeyboard} autoFocus={searchesFirst} enterKeyHint="search" className={fields.box} value={text} placeholder={searchHint} onChange={({ target }) => type(target.value)} />
        <TouchButton size="small" icon={<KeyboardIcon size={22} />} onClick={() => VirtualKeyboardManager.show(search.current!.querySelector('input')!)}>
          {S('product_management.keyboard')}
        </TouchButton>
        <TouchButton size="small" onClick={() => type('')}>
          {S('common.clear')}
        </TouchButton>
      </div>
      {count && <p className={styles.count}>{count(found.length, searched !== '')}</p>}
      <div className={styles.choices}>
        {shown.map((choice) => (
          <button type="button" key={`${choice.id} ${choice.name}`} aria-pressed={(marked ?? first) ? choice === (marked ?? first) : choice.name === chosen} onClick={() => (confirmLabel ? mark(choice) : close(choice))}>
            {choice.name}
          </button>
        ))}
        {!shown.length && <p>{nothingFound}</p>}
      </div>
    </DialogFrame>
  );
}
