import { makeAutoObservable, observableRef } from 'mobx';
import { observer } from 'mobx-react-lite';
import { Fragment, type ReactNode } from 'react';
import { shared } from '../../../utils/registry';
import { HostLostBanner } from './host-lost-banner';
import { NoticeBars } from './notice-bars';
import styles from './overlay.module.css';
import { TextsLostBanner } from './texts-lost-banner';

interface Entry {
  id: number;
  content: ReactNode;
}

/** What lies above every page and dialog for a moment, without taking a tap or a key from them. */
export class Overlay {
  entries: readonly Entry[] = [];
  private lastId = 0;

  constructor() {
    makeAutoObservable(this, { entries: observableRef }, { deep: false });
  }

  /** Answers the function that takes the content away again. */
  show(content: ReactNode): () => void {
    const entry = { id: ++this.lastId, content };
    this.entries = [...this.entries, entry];
    return () => {
      this.entries = this.entries.filter((other) => other !== entry);
    };
  }
}

export const OverlayView = observer(function OverlayView() {
  return (
    <div className={styles.overlay} role="status">
      {shared(Overlay).entries.map(({ id, content }) => (
        <Fragment key={id}>{content}</Fragment>
      ))}
      <NoticeBars />
      <TextsLostBanner />
      <HostLostBanner />
    </div>
  );
});
