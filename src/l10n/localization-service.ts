import { makeAutoObservable, observableRef } from 'mobx';
import { shared } from '../utils/registry';

export class LocalizationService {
  translations: ReadonlyMap<string, string> = new Map();

  constructor() {
    makeAutoObservable(this, { translations: observableRef }, { deep: false });
  }

  translate(key: string, args: Readonly<Record<string, string | number>> = {}): string {
    let text = this.translations.get(key) ?? key;
    for (const [name, value] of Object.entries(args)) text = text.replaceAll(`{${name}}`, String(value));
    return text;
  }
}

/** The text of a key in the language of the till: `S('sync.pending_count', { count: 3 })`. */
export const S = (key: string, args?: Readonly<Record<string, string | number>>): string => shared(LocalizationService).translate(key, args);
