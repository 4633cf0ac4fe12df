import { createContext, useContext, useEffect, useRef } from 'react';
import { latinKey } from '../../../services/shortcuts/key-names';
import { shared } from '../../../utils/registry';
import { type Layer, navigator } from '../layers/navigator';
import { PageShownContext } from '../layers/page-shown';
import { KeyPace } from './key-pace';
import type { LayerRules } from './layer-rules';
import { refuseScan } from './refuse-scan';
import { type PutBack, ScanTrace, type Typed } from './scan-trace';
import { isTextField, rememberField, writeField } from './text-field';

/** Answers true when the key was meant for it; nobody else sees the key then. */
export type KeyHandler = (event: KeyboardEvent) => boolean;

export interface KeyOptions {
  /** Answers how to bring back what stands now where these keys write: for a scan that was no answer. */
  remember?: () => PutBack;
  /** Whether each Enter is its own, also that of a focused button, or of a code that began there: for a till. */
  takesEnter?: boolean;
}

/** The layer of the navigator that a component stands in. */
export const LayerContext = createContext(0);

interface Listener extends KeyOptions, LayerRules {
  handle?: KeyHandler;
}

/** Milliseconds in which a layer that has just come to the front takes no second Enter. Taps wait as long (`layers.module.css`). */
const firstMoment = 300;

/**
 * Hands each key to the layer in front only: a scanner types like a keyboard, and its code must never reach
 * a page below a dialog. Within the layer the newest listener is asked first. What Enter, Escape and a scanner do is
 * decided here, for all pages and dialogs, by the rules that they give.
 */
export class KeyboardRouter {
  private readonly registrations: { layer: number; find: () => Listener }[] = [];
  private readonly trace = new ScanTrace();
  private frontSince = -Infinity;
  /** Whether the last digit was typed outside all fields, and nothing took it: a price or a code that was meant for something else. */
  private isDigitLost = false;

  attach(target: Window): void {
    target.addEventListener('keydown', (event) => this.route(event), { capture: true });
  }

  /** `find` answers the listener as it is when a key comes. */
  register(layer: number, find: () => Listener): () => void {
    const registration = { layer, find };
    this.registrations.push(registration);
    return () => void this.registrations.splice(this.registrations.indexOf(registration), 1);
  }

  /** For whoever takes a code before its Enter has come: that one then does nothing, whatever is in front by now. */
  noteTaken(): void {
    this.trace.take();
  }

  /** Another layer has come to the front, and is on screen. */
  changeFront(now = performance.now()): void {
    this.frontSince = now;
    this.isDigitLost = false;
  }

  route(event: KeyboardEvent): void {
    const front = navigator().top;
    const pace = shared(KeyPace);
    const pressed = { key: latinKey(event), repeat: event.repeat, timeStamp: event.timeStamp };
    pace.press(pressed, isInFigure(event.target));
    // These keys choose a character in the input method's own window.
    if (!front || event.isComposing) return;
    const listeners = this.listenersOf(front);
    this.trace.follow(pressed, { isAfterPause: pace.isAfterPause, layer: front.id, remember: () => remember(listeners, event.target) });
    if (!this.take(event, front, listeners)) return;
    event.preventDefault();
    event.stopPropagation();
  }

  private take(event: KeyboardEvent, front: Layer, listeners: readonly Listener[]): boolean {
    const { key, repeat } = event;
    const target = event.target as Element | null;
    const typed = key === 'Enter' && this.trace.end();
    // A till takes all digits: they were typed on the page that was open before.
    const isLost = this.isDigitLost && !isWritten(target) && !isTill(listeners);
    if (key === 'Enter') this.isDigitLost = false;
    // A till may have got only the end of a code that began in front of it.
    if (typed && typed.text && shared(KeyPace).isScanning && (!isTill(listeners) || typed.firstLayer !== front.id)) return typed.isTaken || endScan(event, listeners, typed);
    // It chooses from a list or a calendar that hangs open, or closes it.
    if (isInDropdown(target)) return false;
    if (repeat && (key === 'Enter' || key === 'Escape')) return target?.tagName !== 'TEXTAREA';
    if (key === 'Enter') return isLost ? (refuseScan(), true) : this.enter(event, listeners);
    const isTaken = ask(listeners, event);
    if (isTaken || isWritten(target)) this.isDigitLost = false;
    else if (/^\d$/.test(key)) this.isDigitLost = true;
    return isTaken || (key === 'Escape' && leave(front, listeners));
  }

  private enter(event: KeyboardEvent, listeners: readonly Listener[]): boolean {
    const { isSameKey, isQuick } = shared(KeyPace);
    const age = event.timeStamp - this.frontSince;
    // The second of two was meant for what lay here before; some scanners end a code with both.
    if (isSameKey && (isQuick || age < firstMoment)) return true;
    if (!isTill(listeners) && hasOwnEnter(event.target as Element | null)) return false;
    if (ask(listeners, event)) return true;
    const { onConfirm } = listeners.find(({ onConfirm }) => onConfirm) ?? {};
    if (!onConfirm || listeners.some(({ danger }) => danger)) return false;
    if (listeners.every(({ enterAfter = 0 }) => age >= enterAfter)) onConfirm(event);
    return true;
  }

  /** The newest first. */
  private listenersOf({ id }: Layer): Listener[] {
    return this.registrations.filter(({ layer }) => layer === id).map(({ find }) => find()).toReversed();
  }
}

const isTill = (listeners: readonly Listener[]): boolean => listeners.some(({ takesEnter }) => takesEnter);

const ask = (listeners: readonly Listener[], event: KeyboardEvent): boolean => listeners.some(({ handle }) => handle?.(event));

/** What Tab has led to: a button is pressed, a list opens, a tick box stays as it is, a text gets another line. */
const hasOwnEnter = (target: Element | null): boolean => (target?.tagName === 'BUTTON' && !isChosen(target)) || target?.tagName === 'TEXTAREA' || (target?.tagName === 'INPUT' && (!isTextField(target) || 'opens' in (target.dataset ?? {})));

/** One of several, that was tapped just now: pressed again, it would do nothing. */
const isChosen = (target: Element): boolean => target.matches?.('[role=radio][aria-checked=true]') ?? false;

/** A field whose list has just opened has the kit’s own mark, and is called expanded a moment later only. */
const isInDropdown = (target: Element | null): boolean => target?.ariaExpanded === 'true' || Boolean(target?.closest?.('[data-expanded], [role=dialog]:not([aria-modal])'));

/** A keypad's number comes back before the dialog around it does more. */
function remember(listeners: readonly Listener[], target: EventTarget | null): PutBack[] {
  const remembered = listeners.toReversed().flatMap(({ remember }) => remember?.() ?? []);
  return isTextField(target) ? [rememberField(target), ...remembered] : remembered;
}

/** Whether keys write there. What shows a choice takes none. */
const isWritten = (target: EventTarget | null): boolean => isTextField(target) && !target.readOnly;

const isInFigure = (target: EventTarget | null): boolean => isTextField(target) && Boolean(target.closest?.('[data-figure]'));

/** The Enter of a code presses nothing. In a field that is meant for codes it is the field's, and the code stands there alone. */
function endScan({ target }: KeyboardEvent, listeners: readonly Listener[], { text, putBack }: Typed): boolean {
  const { scans = 'refuse' } = listeners.find(({ scans }) => scans) ?? {};
  if (isTextField(target) && (scans === 'fields' || 'codes' in target.dataset)) {
    // Marked: the next code takes its place.
    writeField(target, text, 0, text.length);
    return false;
  }
  putBack();
  if (typeof scans === 'function') scans(text);
  else refuseScan();
  return true;
}

function leave(front: Layer, listeners: readonly Listener[]): boolean {
  const { onClose } = listeners.find(({ onClose }) => onClose) ?? {};
  if (onClose) onClose();
  else if (front.kind === 'dialog' && front.dismissible) front.close();
  else return false;
  return true;
}

/** Gives a component the hardware keys while the page or dialog it stands in is in front. Enter, Escape and scans mostly need no more than `useLayerRules`. */
export const useKeys = (handle: KeyHandler, options?: KeyOptions): void => useListener({ ...options, handle });

/**
 * What Enter, Escape and a scanner do here. `DialogFrame` takes the same; a page, and a dialog with a frame of its own, says it so:
 *
 *     useLayerRules({ onConfirm: canSettle ? settle : undefined, onClose: isPaying ? () => undefined : close, scans: (code) => void charge(code) });
 *
 * Held keys, the Enter that ends a code or was pressed twice, and that of a focused button never come here, and what a code
 * has typed is taken out again: from text fields by itself, elsewhere with `remember` of `useKeys`.
 */
export const useLayerRules = (rules: LayerRules): void => useListener(rules);

function useListener(listener: Listener): void {
  const layer = useContext(LayerContext);
  const shown = useContext(PageShownContext);
  const latest = useRef(listener);
  useEffect(() => {
    latest.current = listener;
  });
  useEffect(() => (shown ? shared(KeyboardRouter).register(layer, () => latest.current) : undefined), [layer, shown]);
}
