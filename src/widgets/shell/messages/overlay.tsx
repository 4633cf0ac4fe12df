import { makeAutoObservable, observableRef } from 'mobx';
import { observer } from 'mobx-react-lite';
import { Fragment, type ReactNode, useEffect } from 'react';
import { shared } from '../../../utils/registry';
import { navigator } from '../layers/navigator';
import { HostLostBanner } from './host-lost-banner';
import { NoticeBars } from './notice-bars';
import styles from './overlay.module.css';
import { TextsLostBanner } from './texts-lost-banner';

interface Entry {
  id: number;
  content: ReactNode;
  /** Told in passing: since when it was there. */
  passingSince: number | null;
}

/** Milliseconds for which the next key leaves a passing message alone: some scanners end a code twice. */
const shortestStay = 400;

/** What lies above every page and dialog for a moment, without taking a tap or a key from them. */
export class Overlay {
  entries: readonly Entry[] = [];
  private lastId = 0;

  constructor() {
    makeAutoObservable(this, { entries: observableRef }, { deep: false });
  }

  /** Answers the function that takes the content away again. What is told in passing also goes once the cashier goes on. */
  show(content: ReactNode, { inPassing = false } = {}): () => void {
    const entry = { id: ++this.lastId, content, passingSince: inPassing ? performance.now() : null };
    this.entries = [...this.entries, entry];
    return () => {
      this.entries = this.entries.filter((other) => other !== entry);
    };
  }

  /** Takes away what was told in passing, so that it covers neither keys nor amounts; what came only `longerThan` ago stays. */
  goOn(longerThan: number): void {
    const stays = ({ passingSince }: Entry): boolean => passingSince === null || performance.now() - passingSince < longerThan;
    if (!this.entries.every(stays)) this.entries = this.entries.filter(stays);
  }
}

/** The next key or tap ends what was told in passing, and so does whatever opens. */
function useGoingOn(): void {
  useEffect(() => {
    const goOn = (): void => shared(Overlay).goOn(shortestStay);
    for (const type of ['keydown', 'pointerdown']) window.addEventListener(type, goOn, true);
    const stopObserving = navigator().observe({ didPush: () => shared(Overlay).goOn(0) });
    return () => {
      for (const type of ['keydown', 'pointerdown']) window.removeEventListener(type, goOn, true);
      stopObserving();
    };
  }, []);
}

export const OverlayView = observer(function OverlayView() {
  useGoingOn();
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
