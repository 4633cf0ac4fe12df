import { observer } from 'mobx-react-lite';
import { useLayoutEffect, useState } from 'react';
import { inOwnWords } from '../../../l10n/known-phrases';
import { LocalizationService, S } from '../../../l10n/localization-service';
import { type NoticeKind, Notices } from '../../../services/shell/notices';
import { shared } from '../../../utils/registry';
import { CloseIcon } from '../icons';
import { awaitsLogin } from '../layers/navigator';
import styles from './notice-bars.module.css';
import { NoticePlaces } from './notice-place';

const colors: Readonly<Record<NoticeKind, string>> = { info: '#323f4d', success: 'var(--success)', warning: 'var(--warning)', error: 'var(--danger)' };

interface Place {
  top: number;
  left: number;
  width: number;
}

/** Where the page or the dialog in front has room for them; null where none has said. */
function usePlace(): Place | null {
  const { elements } = shared(NoticePlaces);
  const [place, setPlace] = useState<Place | null>(null);
  useLayoutEffect(() => {
    const measure = (): void => {
      const box = elements.at(-1)?.getBoundingClientRect();
      setPlace(box ? { top: box.top, left: box.left, width: box.width } : null);
    };
    measure();
    // On another screen it can lie elsewhere, as wide as before.
    const watcher = new ResizeObserver(measure);
    for (const element of [document.documentElement, ...elements]) watcher.observe(element);
    return () => watcher.disconnect();
  }, [elements]);
  return place;
}

/** What the till has to tell, where it hides neither a total nor a keypad, nor the buttons that go on. Only whoever is logged in can act on it. */
export const NoticeBars = observer(function NoticeBars() {
  // Another language can turn the page round.
  return shared(Notices).current.length > 0 && <Bars key={shared(LocalizationService).currentLanguage.code} />;
});

const Bars = observer(function Bars() {
  const notices = shared(Notices);
  const place = usePlace();
  return (
    <div className={styles.bars} style={place ?? undefined}>
      {notices.current.map((notice) => (
        <div key={notice.id} className={styles.bar} style={{ background: colors[notice.kind] }}>
          <span>{inOwnWords(notice.message)}</span>
          <div>
            {notice.action && !awaitsLogin() && (
              <button type="button" onClick={() => notices.answer(notice)}>
                {notice.action.text}
              </button>
            )}
            {notice.isRepeated && !awaitsLogin() && (
              <button type="button" className={styles.cross} aria-label={S('common.close')} onClick={() => notices.putAway(notice)}>
                <CloseIcon size={24} />
              </button>
            )}
          </div>
        </div>
      ))}
    </div>
  );
});
