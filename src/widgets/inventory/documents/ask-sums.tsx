import { useState } from 'react';
import { S } from '../../../l10n/localization-service';
import { Chips } from '../../kit/chips';
import { TouchButton } from '../../kit/touch-button';
import { CheckCircleIcon } from '../../shell/icons';
import { DialogFrame } from '../../shell/layers/dialog-frame';
import { ask, type DialogProps } from '../../shell/layers/navigator';
import styles from './ask-sums.module.css';
import { counted, figureText, type FormLine, type Keyed, soFar } from './form-line';

interface Sum {
  key: number;
  /** `12 + 7 = 19`, behind the name of the goods. */
  text: string;
  quantity: string;
  last: string;
}

interface Counted {
  lines: readonly Keyed<FormLine>[];
  setLine(key: number, changes: Partial<FormLine>): void;
}

/** Goods that were counted in several places, or came in several boxes: somebody says whether all of that is there, or the last figure has put the others right. False where nobody does. */
export async function askSums({ lines, setLine }: Counted): Promise<boolean> {
  const sums = lines.flatMap(sumOf);
  if (!sums.length) return true;
  const added = await ask(SumsDialog, { sums });
  if (!added) return false;
  for (const { key, quantity } of sums) setLine(key, { writtenBy: 'keys', typedOver: undefined, stood: undefined, ...(added.has(key) && { quantity }) });
  return true;
}

function sumOf(line: Keyed<FormLine>): Sum[] {
  const { key, name, barcode, typedOver } = line;
  if (!typedOver) return [];
  const figures = [...typedOver, line.quantity].map((figure) => figureText(soFar(figure)));
  const quantity = figureText(counted(line));
  return [{ key, text: `${name || barcode}: ${figures.join(' + ')} = ${quantity}`, quantity, last: figures.at(-1)! }];
}

/** Answers the lines that are added up. Of several, each can have an answer of its own; the buttons are for the others, as long as there are any. Enter answers nothing: it may end what was typed last. */
function SumsDialog({ sums, close }: { sums: readonly Sum[] } & DialogProps<ReadonlySet<number>>) {
  const [own, setOwn] = useState<ReadonlyMap<number, boolean>>(new Map());
  const answer = (isSum: boolean): void => close(new Set(sums.flatMap(({ key }) => ((own.get(key) ?? isSum) ? key : []))));
  return (
    <DialogFrame
      title={S('documents.several_figures')}
      icon={<CheckCircleIcon />}
      width={560}
      actions={
        own.size === sums.length ? (
          <TouchButton onClick={() => answer(true)}>{S('common.confirm')}</TouchButton>
        ) : (
          <>
            <TouchButton onClick={() => answer(false)}>{S('documents.last_figure')}</TouchButton>
            <TouchButton onClick={() => answer(true)}>{S('documents.all_figures')}</TouchButton>
          </>
        )
      }
    >
      {sums.map(({ key, text, quantity, last }) => (
        <div key={key} className={styles.sum}>
          {text}
          {sums.length > 1 && <Chips choices={[{ value: 0, label: last }, { value: 1, label: quantity }]} chosen={own.has(key) ? [Number(own.get(key))] : []} onToggle={(isSum) => setOwn(new Map(own).set(key, isSum === 1))} />}
        </div>
      ))}
    </DialogFrame>
  );
}
