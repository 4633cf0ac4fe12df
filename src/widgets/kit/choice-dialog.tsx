import { useState } from 'react';
import { DialogFrame } from '../shell/layers/dialog-frame';
import { ask, type DialogProps } from '../shell/layers/navigator';
import { allowSystemKeyboard } from '../shell/keys/system-keyboard-gate';
import styles from './choice-dialog.module.css';
import fields from './fields.module.css';

interface Choice {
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
}

/** Lets one of many be chosen, found by its name or its mnemonic code. */
export const chooseOne = <Item extends Choice>(question: Question<Item>): Promise<Item | undefined> => ask(ChoiceDialog<Item>, question, { name: 'ChoiceDialog' });

function ChoiceDialog<Item extends Choice>({ title, searchHint, nothingFound, choices, chosen, close }: Question<Item> & DialogProps<Item>) {
  const [text, setText] = useState('');
  const searched = text.trim().toLowerCase();
  const found = choices.filter(({ name, mnemonic }) => [name, mnemonic].some((words) => words.toLowerCase().includes(searched)));
  return (
    <DialogFrame title={title} width={1088}>
      <input ref={allowSystemKeyboard} className={fields.box} value={text} placeholder={searchHint} onChange={({ target }) => setText(target.value)} />
      <div className={styles.choices}>
        {found.map((choice) => (
          <button type="button" key={choice.name} aria-pressed={choice.name === chosen} onClick={() => close(choice)}>
            {choice.name}
          </button>
        ))}
        {!found.length && <p>{nothingFound}</p>}
      </div>
    </DialogFrame>
  );
}
