import { useEffect, useState } from 'react';
import type { JsonRecord } from '../../../models/read-json';
import { DocumentForm, type FormPlace, type FormRule } from './document-form';
import type { FormLine } from './form-line';

/** What the dialog of a document is given. */
export interface DocumentProps extends Omit<FormPlace, 'close'> {
  /** As the list shows it; null for a new one. */
  record: JsonRecord | null;
}

/** The form of an open dialog: a save outlives it, and then tells how it ended. */
export function useDocumentForm<Head extends object, Line extends FormLine>(rule: FormRule<Head, Line>, { record, ...place }: DocumentProps & { close: () => void }): DocumentForm<Head, Line> {
  const [form] = useState(() => new DocumentForm(rule, record, place));
  useEffect(() => {
    form.open();
    return form.dispose;
  }, [form]);
  return form;
}
