/*
 * Draws the station and joins touch keys, a real keyboard and scans to one state object. That
 * state is created with the dialog and attached while it is mounted. The parts of the screen get
 * the same object, so input from any of them shows in the others.
 */
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { S } from '../../l10n/localization-service';
import { useKeys, useLayerRules } from '../../widgets/shell/keys/keyboard';
import type { DialogProps } from '../../widgets/shell/layers/navigator';
import styles from './ai-recognition-scale-dialog.module.css';
import { AiRecognitionScaleDialogState } from './ai-recognition-scale-dialog-state';
import { DataArea } from './data-area';
import { FunctionKeys } from './function-keys';
import { GoodsArea } from './goods-area';
import { SearchKeyboard } from './search-keyboard';

/**
 * In the order of a number pad, with 7, 8, 9 first; 0 and the point are added where the keys are
 * drawn.
 */
const digits = '789456123';

/** The station where packs are weighed, priced and labelled ahead of sale. It fills the screen; no key and no scan goes to the till below. */
export const AiRecognitionScaleDialog = observer(function AiRecognitionScaleDialog({ close }: DialogProps<void>) {
  // The function form creates the state once per mount, not on each render.
  const [state] = useState(() => new AiRecognitionScaleDialogState());
  // attach returns its own clean-up, which React runs when the dialog goes.
  useEffect(() => state.attach(), [state]);
  const leave = (): void => close();
  useLayerRules({ onConfirm: state.handlePrintFirstProduct, onClose: leave, scans: state.searchScanned });
  useKeys(typeInto(state), { remember: () => rememberSearch(state) });
  const key = (text: string) => (
    <button type="button" key={text} onClick={() => state.type(text)}>
      {text}
    </button>
  );
  return (
    <div className={styles.station}>
      <section className={styles.goods}>
        <DataArea state={state} />
        <GoodsArea state={state} />
        <SearchKeyboard state={state} />
      </section>
      <section className={styles.functions}>
        <FunctionKeys state={state} onClose={leave} />
        <button type="button" className={styles.again} onClick={() => void state.handleReRecognize()}>
          {S('dialogs.ai_scale.re_recognize')}
        </button>
        <div className={styles.keypad}>
          <div>
            {[...digits, '0', '.'].map(key)}
            <button type="button" data-prints onClick={state.handlePrintFirstProduct}>
              {S('dialogs.ai_scale.print')}
            </button>
          </div>
        </div>
      </section>
    </div>
  );
});

/** A real keyboard does what the station's own keys do. */
const typeInto =
  ({ search, type }: AiRecognitionScaleDialogState) =>
  (event: KeyboardEvent): boolean => {
    const { key, ctrlKey, altKey, metaKey } = event;
    // Shortcuts with a modifier are left alone; false says that the key was not used.
    if (ctrlKey || altKey || metaKey) return false;
    search.noteKey(event);
    // Writes to the search directly, so the text that has served is shortened, whereas a letter
    // would replace it. Named keys such as Enter are longer than one character and fall through.
    if (key === 'Backspace') search.write(search.text.slice(0, -1));
    else if (key.length === 1) type(key.toUpperCase());
    else return false;
    return true;
  };

/**
 * Takes the text as it stands now; the function it returns writes that text back later.
 */
function rememberSearch({ search: { text, write } }: AiRecognitionScaleDialogState): () => void {
  return () => write(text);
}
