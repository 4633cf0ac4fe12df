import { makeAutoObservable, observableRef } from 'mobx';
import { useRef } from 'react';
import { shared } from '../../../utils/registry';
import { usePageShown } from '../layers/page-shown';

/** Parts of pages and dialogs that name no amount. */
export class NoticePlaces {
  elements: readonly HTMLElement[] = [];

  constructor() {
    makeAutoObservable(this, { elements: observableRef }, { deep: false });
  }

  /** Answers how to take it back. */
  offer(element: HTMLElement): () => void {
    this.elements = [...this.elements, element];
    return () => {
      this.elements = this.elements.filter((other) => other !== element);
    };
  }
}

/** An empty element: while its page is in sight, and nobody has offered a later one, notices stand there. */
export function NoticePlace({ className }: { className: string | undefined }) {
  const place = useRef<HTMLDivElement>(null);
  usePageShown(() => shared(NoticePlaces).offer(place.current!));
  return <div ref={place} className={className} />;
}
