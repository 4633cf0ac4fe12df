import { reaction } from 'mobx';
import type { SortingRun } from '../../services/sorting/sorting-run';
import { navigator, type OpenDialog } from '../../widgets/shell/layers/navigator';
import { CountDialog, WeightDialog } from './question-dialogs';

/** Puts each question of a run to whoever picks, for as long as it stands. Answers how to end it, with the dialog that may be open. */
export function askOperator(run: SortingRun): () => void {
  let dialog: OpenDialog<number> | null = null;
  const end = reaction(
    () => run.question,
    (question) => {
      dialog?.close();
      if (!question) return;
      const line = run.order!.items[question.line]!;
      dialog = navigator().openDialog(question.kind === 'weight' ? WeightDialog : CountDialog, { line }, { dismissible: false });
      void dialog.result.then((quantity) => {
        if (run.question !== question) return;
        if (quantity === undefined) run.dismiss();
        else run.answer(quantity);
      });
    },
  );
  return () => {
    end();
    dialog?.close();
  };
}
