import { useEffect, useState } from 'react';
import type { JsonRecord } from '../../../models/read-json';
import { DocumentForm, type FormLine, type FormRule } from './document-form';

/** The form of an open dialog: a save outlives it, and then tells how it ended. */
export function useDocumentForm<Head extends object, Line extends FormLine>(rule: FormRule<Head, Line>, record: JsonRecord | null, events: { onSaved: () => unknown; close: () => void }): DocumentForm<Head, Line> {
  const [form] = useState(() => new DocumentForm(rule, record, events));
  useEffect(() => {
    form.open();
    return form.dispose;
  }, [form]);
  return form;
}
