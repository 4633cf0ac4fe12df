/*
 * Shows the lines of an entry in the order in which it holds them, or the hint of what to say
 * while there are none. A row keeps no state of its own: choosing and removing go to the entry by
 * the id of the line, and the rows draw what the entry then holds.
 */
import { observer } from 'mobx-react-lite';
import { S } from '../../../l10n/localization-service';
import type { ImportStatus, VoiceProductItem } from '../../../services/voice/entry/spoken-items';
import type { VoiceProductEntry } from '../../../services/voice/entry/voice-product-entry';
import { Badge } from '../../kit/badge';
import { Notice } from '../../kit/notice';
import { TouchButton } from '../../kit/touch-button';
import { Wheel } from '../../kit/wheel';
import { CheckCircleIcon, ErrorIcon, MicrophoneIcon, TrashIcon } from '../../shell/icons';
import { modes, summaryOf } from './entry-modes';
import styles from './voice-product.module.css';

/** What was named aloud, the newest first. */
export const ItemList = observer(function ItemList({ entry }: { entry: VoiceProductEntry }) {
  const { items, mode } = entry;
  if (!items.length) return <Notice icon={<MicrophoneIcon size={56} />}>{S(modes[mode].hint)}</Notice>;
  return (
    <ul className={styles.items}>
      {items.map((item) => (
        <ItemRow key={item.id} entry={entry} item={item} />
      ))}
    </ul>
  );
});

const ItemRow = observer(function ItemRow({ entry, item }: { entry: VoiceProductEntry; item: VoiceProductItem }) {
  // Lines for new goods get no badge, as no match is expected of them; usedFor decides this before
  // the current mode does.
  const isFound = entry.productOf(item) !== null;
  // The delete button stands beside the select button, not inside it, so that a click on it does
  // not also choose the line. `|| undefined` drops aria-current from the other rows, where React
  // would write out "false".
  return (
    <li aria-current={entry.selectedId === item.id || undefined} data-status={item.status}>
      <button type="button" onClick={() => entry.select(item.id)}>
        <StatusMark status={item.status} />
        <span>
          <b>{item.name}</b>
          {(item.usedFor ?? entry.mode) !== 'create' && <Badge color={isFound ? 'success' : 'danger'}>{S(isFound ? 'dialogs.voice_product.matched' : 'dialogs.voice_product.not_matched')}</Badge>}
          <small>{item.errorMessage ?? summaryOf(entry, item)}</small>
        </span>
      </button>
      {item.status === 'pending' && <TouchButton size="small" kind="softDanger" icon={<TrashIcon size={20} />} aria-label={`${S('dialogs.voice_product.delete')} ${item.name}`} onClick={() => entry.remove(item.id)} />}
    </li>
  );
});

function StatusMark({ status }: { status: ImportStatus }) {
  if (status === 'importing') return <Wheel size={20} />;
  if (status === 'success') return <CheckCircleIcon size={20} />;
  // A pending line ends here with the open mark, as does any status that the tests before do not
  // name.
  return status === 'failed' ? <ErrorIcon size={20} /> : <i className={styles.open} />;
}
