import { compareShallow, makeAutoObservable, observableRef } from 'mobx';
import type { ComponentType, ReactNode } from 'react';
import { shared } from '../../../utils/registry';

/** What every dialog is given besides its own properties. */
export interface DialogProps<Result> {
  /** Ends the dialog with its answer, or with none. */
  close: (result?: Result) => void;
}

export type RouteArguments = Readonly<Record<string, unknown>>;

/** What every page is given. */
export interface PageProps {
  args: RouteArguments;
}

export interface DialogOptions {
  /** Whether a tap beside the dialog, or Escape, closes it without an answer. On unless switched off. */
  dismissible?: boolean;
  /** For the trace of what a user did; the component's name when absent. */
  name?: string;
}

export interface OpenDialog<Result> {
  /** The answer; undefined when the dialog was dismissed. */
  result: Promise<Result | undefined>;
  /** Closes this dialog, wherever it lies, and no other. */
  close: (result?: Result) => void;
}

export interface Layer {
  id: number;
  kind: 'page' | 'dialog';
  name: string;
  args: RouteArguments;
  dismissible: boolean;
  /** Of a dialog: what was asked for. */
  asked?: { Dialog: unknown; props: object };
  render: () => ReactNode;
  close: (result?: unknown) => void;
  /** What had the cursor when it was opened. */
  focusedBefore?: Element | null;
}

export interface RouteObserver {
  didPush?(layer: Layer, previous: Layer | undefined): void;
  didPop?(layer: Layer, previous: Layer | undefined): void;
}

/** What is asked for at the wrong moment. */
const unopened = { result: Promise.resolve(undefined), close: () => undefined };

/** What `observer` makes of a component has its name in `type`. */
const nameOf = (Dialog: { name: string; type?: { name: string } }): string => (Dialog.type ?? Dialog).name;

type PageBuilder = (name: string, args: RouteArguments) => ReactNode;

/** The stack of what is on screen: pages, and the dialogs above them. The last one is in front. */
export class Navigator {
  layers: readonly Layer[] = [];
  private lastId = 0;
  /** What was in front when somebody last pressed something. */
  private pressedId = 0;
  private readonly observers = new Set<RouteObserver>();
  /** Finds the page of a route name; the root of the program sets it. */
  buildPage: PageBuilder = () => null;

  constructor() {
    makeAutoObservable<this, 'pressedId'>(this, { layers: observableRef, buildPage: false, pressedId: false }, { deep: false, autoBind: true });
  }

  get top(): Layer | undefined {
    return this.layers.at(-1);
  }

  notePress(): void {
    this.pressedId = this.top?.id ?? 0;
  }

  observe(observer: RouteObserver): () => void {
    this.observers.add(observer);
    return () => this.observers.delete(observer);
  }

  /** Opens a page above the present one; answers when that page is closed. */
  push<Result>(name: string, args: RouteArguments = {}): Promise<Result | undefined> {
    const page = this.buildPage(name, args);
    return this.open<Result>('page', name, args, true, () => page).result;
  }

  /** Leaves nothing of the old stack: there is no way back to it. */
  replaceAll(name: string, args: RouteArguments = {}): void {
    const gone = this.layers;
    this.layers = [];
    void this.push(name, args);
    for (const layer of gone) layer.close();
  }

  /** Closes what is in front; the last page stays. */
  pop(result?: unknown): void {
    if (this.layers.length > 1) this.top?.close(result);
  }

  openDialog<Props extends object, Result>(
    Dialog: ComponentType<Props & DialogProps<Result>>,
    props: Props,
    { dismissible = true, name = nameOf(Dialog) }: DialogOptions = {},
  ): OpenDialog<Result> {
    // The second half of a double tap asks for what came while its code or its data was still on the way.
    const { top } = this;
    if (top?.asked?.Dialog === Dialog && top.name === name && compareShallow(top.asked.props, props)) return unopened;
    const dialog: OpenDialog<Result> = this.open<Result>('dialog', name, {}, dismissible, () => <Dialog {...props} close={dialog.close} />, { Dialog, props });
    return dialog;
  }

  private open<Result>(kind: Layer['kind'], name: string, args: RouteArguments, dismissible: boolean, render: () => ReactNode, asked?: Layer['asked']): OpenDialog<Result> {
    // A locked till opens nothing by itself: this was asked for before, and a stranger could answer it.
    if (this.top?.args.isLockScreen && this.top.id > this.pressedId) return unopened;
    let answer!: (result: Result | undefined) => void;
    const result = new Promise<Result | undefined>((resolve) => (answer = resolve));
    const layer: Layer = { id: ++this.lastId, kind, name, args, dismissible, asked, render, focusedBefore: globalThis.document?.activeElement, close: (value) => this.remove(layer, () => answer(value as Result)) };
    const previous = this.top;
    this.layers = [...this.layers, layer];
    this.observers.forEach((observer) => observer.didPush?.(layer, previous));
    return { result, close: layer.close };
  }

  private remove(layer: Layer, answer: () => void): void {
    if (this.layers.includes(layer)) {
      this.layers = this.layers.filter((other) => other !== layer);
      this.observers.forEach((observer) => observer.didPop?.(layer, this.top));
    }
    answer();
  }
}

export const navigator = (): Navigator => shared(Navigator);

/** Whether the till waits for a login, locked or not, also behind what was opened from there. */
export const awaitsLogin = (): boolean => navigator().layers.some(({ name }) => name === '/login');

/** Opens a dialog above everything and answers what it was closed with: `const price = await ask(PriceDialog, { product })`. */
export function ask<Props extends object, Result>(
  Dialog: ComponentType<Props & DialogProps<Result>>,
  props: Props,
  options?: DialogOptions,
): Promise<Result | undefined> {
  return navigator().openDialog(Dialog, props, options).result;
}
