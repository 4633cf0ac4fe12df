import { useEffect, useState } from 'react';
import type { JsonRecord } from '../../../models/read-json';
import { DocumentForm, type FormLine, type FormRule } from './document-form';

/** What the dialog of a document is given. */
export interface DocumentProps {
  /** As the list shows it; null for a new one. */
  record: JsonRecord | null;
  onSaved: () => unknown;
  /** What was sent once and did not arrive. */
  sent?: JsonRecord;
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
