import { createContext, useContext, useEffect, useRef } from 'react';
import { shared } from '../../utils/registry';
import { navigator } from './navigator';

/** Answers true when the key was meant for it; nobody else sees the key then. */
export type KeyHandler = (event: KeyboardEvent) => boolean;

/** The layer of the navigator that a component stands in. */
export const LayerContext = createContext(0);

interface Registration {
  layer: number;
  handle: (event: KeyboardEvent) => boolean;
}

/**
 * Hands each key to the layer in front only: a scanner types like a keyboard, and its code must never reach
 * a page below a dialog. Within the layer the newest handler is asked first.
 */
export class KeyboardRouter {
  private readonly registrations: Registration[] = [];

  attach(target: Window): () => void {
    const route = (event: KeyboardEvent) => this.route(event);
    target.addEventListener('keydown', route, { capture: true });
    return () => target.removeEventListener('keydown', route, { capture: true });
  }

  register(registration: Registration): () => void {
    this.registrations.push(registration);
    return () => {
      const index = this.registrations.indexOf(registration);
      if (index >= 0) this.registrations.splice(index, 1);
    };
  }

  route(event: KeyboardEvent): void {
    const front = navigator().top;
    const handled = this.registrations.toReversed().some(({ layer, handle }) => layer === front?.id && handle(event));
    if (handled) {
      event.preventDefault();
      event.stopPropagation();
    } else if (event.key === 'Escape' && front?.kind === 'dialog' && front.dismissible) {
      front.close();
    }
  }
}

/** Gives a component the hardware keys while the page or dialog it stands in is in front. */
export function useKeys(handler: KeyHandler): void {
  const layer = useContext(LayerContext);
  const latest = useRef(handler);
  useEffect(() => {
    latest.current = handler;
  });
  useEffect(() => shared(KeyboardRouter).register({ layer, handle: (event) => latest.current(event) }), [layer]);
}
