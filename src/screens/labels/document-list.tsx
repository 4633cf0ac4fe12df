/*
 * Shows the documents in state.documents as buttons. A click hands the document to state.open,
 * which makes it the current one and asks for its goods; the current one is found by id and gets
 * the check mark. After a failure the notice calls state.loadDocuments, which asks again with the
 * source and days chosen by then.
 */
import { observer } from 'mobx-react-lite';
import { S } from '../../l10n/localization-service';
import type { DocumentSource } from '../../services/labels/shelf-tag-goods';
import { FailureNotice } from '../../widgets/kit/notice';
import { Wheel } from '../../widgets/kit/wheel';
import { CheckIcon, InboxIcon } from '../../widgets/shell/icons';
import styles from './document-list.module.css';
import type { ShelfLabelState } from './shelf-label-state';

/** The last documents with goods that came in. One of them is opened for its goods. */
export const DocumentList = observer(function DocumentList({ state, source }: { state: ShelfLabelState; source: DocumentSource }) {
  // The buttons depend on answer alone, so documents already read stay on screen while others load
  // or beside a failure. Without an answer the count is 0, and the wheel or the empty text fills
  // the place.
  const { answer, isLoading, error } = state.documents;
  const type = S(source === 'stock_in' ? 'shelf_label.inbound_order' : 'shelf_label.purchase_order');
  return (
    <section className={styles.documents}>
      <header>
        <InboxIcon size={18} />
        <b>{type}</b>
        <small>{S('shelf_label.doc_count', { count: answer?.length ?? 0 })}</small>
      </header>
      {error !== null && <FailureNotice error={error} retry={state.loadDocuments} />}
      {error === null && !answer?.length && <p>{isLoading ? <Wheel size={32} /> : S('shelf_label.no_documents', { type })}</p>}
      {answer?.map((document) => (
        <button type="button" key={document.id} aria-current={document.id === state.document?.id || undefined} onClick={() => state.open(document)}>
          <b>
            <bdi>{document.no}</bdi>
            {document.id === state.document?.id && <CheckIcon size={18} />}
          </b>
          <span>{document.supplier || '-'}</span>
          <small>
            {S('shelf_label.item_count', { count: document.lineCount })} <bdi>{document.day}</bdi>
          </small>
        </button>
      ))}
    </section>
  );
});
