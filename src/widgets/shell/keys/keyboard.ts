import { createContext, useContext, useEffect, useRef } from 'react';
import { shared } from '../../../utils/registry';
import { KeyPace } from './key-pace';
import { navigator } from '../layers/navigator';
import { PageShownContext } from '../layers/page-shown';

/** Answers true when the key was meant for it; nobody else sees the key then. */
export type KeyHandler = (event: KeyboardEvent) => boolean;

/** The layer of the navigator that a component stands in. */
export const LayerContext = createContext(0);

interface Registration {
  layer: number;
  handle: KeyHandler;
}

/**
 * Hands each key to the layer in front only: a scanner types like a keyboard, and its code must never reach
 * a page below a dialog. Within the layer the newest handler is asked first.
 */
export class KeyboardRouter {
  private readonly registrations: Registration[] = [];

  attach(target: Window): void {
    target.addEventListener('keydown', (event) => this.route(event), { capture: true });
  }

  register(registration: Registration): () => void {
    this.registrations.push(registration);
    return () => {
      const index = this.registrations.indexOf(registration);
      if (index >= 0) this.registrations.splice(index, 1);
    };
  }

  route(event: KeyboardEvent): void {
    shared(KeyPace).press(event);
    // These keys choose a character in the input method's own window, or close a list or a calendar that hangs open.
    if (event.isComposing || (event.key === 'Escape' && isInDropdown(event.target as Element | null))) return;
    const front = navigator().top;
    const handled = this.registrations.toReversed().some(({ layer, handle }) => layer === front?.id && handle(event));
    if (handled) {
      event.preventDefault();
      event.stopPropagation();
    } else if (event.key === 'Escape' && front?.kind === 'dialog' && front.dismissible) {
      front.close();
    } else if (event.key === 'Enter' && shared(KeyPace).isScanning && (event.target as Element | null)?.tagName === 'BUTTON') {
      // It ends a code: nobody has pressed the button that Tab has led to.
      event.preventDefault();
    }
  }
}

const isInDropdown = (target: Element | null): boolean => target?.ariaExpanded === 'true' || Boolean(target?.closest('[role=dialog]:not([aria-modal])'));

/** Gives a component the hardware keys while the page or dialog it stands in is in front. */
export function useKeys(handler: KeyHandler): void {
  const layer = useContext(LayerContext);
  const shown = useContext(PageShownContext);
  const latest = useRef(handler);
  useEffect(() => {
    latest.current = handler;
  });
  useEffect(() => (shown ? shared(KeyboardRouter).register({ layer, handle: (event) => latest.current(event) }) : undefined), [layer, shown]);
}
