/*
 * Connects a document form to the line table: the form's lines, totals and looked-up codes flow
 * in, and scans, typing, picks and removals go straight back to the form's own methods. Four of
 * those methods are handed over bare, so they must work without their receiver.
 */
import { observer } from 'mobx-react-lite';
import { type ReactNode, useState } from 'react';
import { S } from '../../../l10n/localization-service';
import { type LineColumn, LineTable } from '../../kit/line-table';
import type { DocumentForm } from './document-form';
import type { FormLine } from './form-line';

export interface FormLinesProps<Form extends { lines: readonly unknown[] }> {
  form: Form;
  columnsOf: (form: Form) => readonly LineColumn<Form['lines'][number]>[];
  empty: string;
  totals: (form: Form) => ReactNode;
}

/** The lines of a document by themselves: a scan, or a key in one of them, draws nothing around them anew. */
export const FormLines = observer(function FormLines<Head extends object, Line extends FormLine>({ form, columnsOf, empty, totals }: FormLinesProps<DocumentForm<Head, Line>>) {
  // Built once, at the first render: if another form came to the same mounted table, its cells
  // would still use the former one.
  const [columns] = useState(() => columnsOf(form));
  // Of several codes in `sought`, the note names the first; with none there is no note.
  return (
    <LineTable
      lines={form.lines}
      keyOf={({ key }) => key}
      isNew={({ isNew }) => isNew}
      empty={empty}
      onRemove={({ key }) => form.remove(key)}
      onCode={form.takeCode}
      onTyped={form.takeTyped}
      onFigure={form.endFigure}
      onPick={form.pick}
      columns={columns}
      scanNote={form.sought.length ? S('inventory.looking_up', { code: form.sought[0]! }) : undefined}
      totals={totals(form)}
    />
  );
}) as <Head extends object, Line extends FormLine>(props: FormLinesProps<DocumentForm<Head, Line>>) => ReactNode;
