import { S } from '../../../l10n/localization-service';
import { TouchButton } from '../../kit/touch-button';
import { CheckCircleIcon } from '../../shell/icons';
import { DialogFrame } from '../../shell/layers/dialog-frame';
import { ask, type DialogProps } from '../../shell/layers/navigator';
import { figureText, type FormLine, type Keyed, soFar } from './form-line';

interface Sum {
  key: number;
  /** `12 + 7 = 19`, behind the name of the goods. */
  text: string;
  quantity: string;
}

interface Counted {
  lines: readonly Keyed<FormLine>[];
  setLine(key: number, changes: Partial<FormLine>): void;
}

/** Goods that were counted in several places, or weighed in several crates: somebody says whether all of that is there, or the last figure has put the others right. False where nobody does. */
export async function askSums({ lines, setLine }: Counted): Promise<boolean> {
  const sums = lines.flatMap(sumOf);
  if (!sums.length) return true;
  const isSum = await ask(SumsDialog, { sums });
  if (isSum === undefined) return false;
  for (const { key, quantity } of sums) setLine(key, { writtenBy: 'keys', typedOver: undefined, stood: undefined, ...(isSum && { quantity }) });
  return true;
}

function sumOf({ key, name, barcode, quantity, typedOver }: Keyed<FormLine>): Sum[] {
  if (!typedOver) return [];
  const figures = [...typedOver, quantity].map(soFar);
  const sum = figureText(figures.reduce((total, figure) => total + figure, 0));
  return [{ key, text: `${name || barcode}: ${figures.map(figureText).join(' + ')} = ${sum}`, quantity: sum }];
}

/** Enter answers neither: it may end what was typed last. */
const SumsDialog = ({ sums, close }: { sums: readonly Sum[] } & DialogProps<boolean>) => (
  <DialogFrame
    title={S('documents.several_figures')}
    icon={<CheckCircleIcon />}
    actions={
      <>
        <TouchButton onClick={() => close(false)}>{S('documents.last_figure')}</TouchButton>
        <TouchButton onClick={() => close(true)}>{S('documents.all_figures')}</TouchButton>
      </>
    }
  >
    {sums.map(({ key, text }) => (
      <p key={key}>{text}</p>
    ))}
  </DialogFrame>
);
