import { observer } from 'mobx-react-lite';
import { inOwnWords } from '../../../l10n/known-phrases';
import { type NoticeKind, Notices } from '../../../services/shell/notices';
import { shared } from '../../../utils/registry';
import { awaitsLogin } from '../layers/navigator';
import styles from './notice-bars.module.css';

const colors: Readonly<Record<NoticeKind, string>> = { info: '#323f4d', success: 'var(--success)', warning: 'var(--warning)', error: 'var(--danger)' };

/** What the till has to tell, where it hides neither a total nor a keypad, nor the buttons that go on. Only whoever is logged in can act on it. */
export const NoticeBars = observer(function NoticeBars() {
  const notices = shared(Notices);
  return (
    <div className={styles.bars}>
      {notices.current.map((notice) => (
        <div key={notice.id} className={styles.bar} style={{ background: colors[notice.kind] }}>
          <span>{inOwnWords(notice.message)}</span>
          {notice.action && !awaitsLogin() && (
            <button type="button" onClick={() => notices.answer(notice)}>
              {notice.action.text}
            </button>
          )}
        </div>
      ))}
    </div>
  );
});
