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
  /** `48 + 24 + 24 = 96`, behind the name of the goods. */
  text: string;
  /** What there may be of it: the last figure alone, all but the first, where that was only expected, or all of them. */
  quantities: readonly string[];
}

interface Counted {
  lines: readonly Keyed<FormLine>[];
  setLine(key: number, changes: Partial<FormLine>): void;
}

/** Goods that were counted in several places, or came in several boxes: somebody says whether all of that is there, or the last figure has put the others right. False where nobody does. */
export async function askSums({ lines, setLine }: Counted): Promise<boolean> {
  const sums = lines.flatMap(sumOf);
  if (!sums.length) return true;
  const answers = await ask(SumsDialog, { sums });
  if (!answers) return false;
  for (const { key, quantities } of sums) {
    const quantity = answers.get(key)!;
    setLine(key, { writtenBy: 'keys', typedOver: undefined, stood: undefined, ...(quantity !== quantities[0] && { quantity }) });
  }
  return true;
}

function sumOf(line: Keyed<FormLine>): Sum[] {
  const { key, name, barcode, typedOver } = line;
  if (!typedOver) return [];
  const figures = [...typedOver, line.quantity].map((figure) => figureText(soFar(figure)));
  const [last, all] = [figures.at(-1)!, figureText(counted(line))];
  const behindFirst = typedOver.length > 1 ? [figureText(counted({ ...line, typedOver: typedOver.slice(1) }))] : [];
  return [{ key, text: `${name || barcode}: ${figures.join(' + ')} = ${all}`, quantities: [last, ...behindFirst, all] }];
}

/** Answers the quantity of each line. It can have one of its own where the two buttons don't say all; they are for the others, as long as there are any. Enter answers nothing: it may end what was typed last. */
function SumsDialog({ sums, close }: { sums: readonly Sum[] } & DialogProps<ReadonlyMap<number, string>>) {
  const [own, setOwn] = useState<ReadonlyMap<number, string>>(new Map());
  const answer = (place: 0 | -1): void => close(new Map(sums.map(({ key, quantities }) => [key, own.get(key) ?? quantities.at(place)!])));
  const hasOwn = sums.length > 1 || sums[0]!.quantities.length > 2;
  return (
    <DialogFrame
      title={S('documents.several_figures')}
      icon={<CheckCircleIcon />}
      width={560}
      actions={
        own.size === sums.length ? (
          <TouchButton onClick={() => answer(-1)}>{S('common.confirm')}</TouchButton>
        ) : (
          <>
            <TouchButton onClick={() => answer(0)}>{S('documents.last_figure')}</TouchButton>
            <TouchButton onClick={() => answer(-1)}>{S('documents.all_figures')}</TouchButton>
          </>
        )
      }
    >
      {sums.map(({ key, text, quantities }) => (
        <div key={key} className={styles.sum}>
          {text}
          {hasOwn && <Chips choices={quantities.map((quantity) => ({ value: quantity, label: quantity }))} chosen={own.has(key) ? [own.get(key)!] : []} onToggle={(quantity) => setOwn(new Map(own).set(key, quantity))} />}
        </div>
      ))}
    </DialogFrame>
  );
}
