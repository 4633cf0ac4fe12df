/** What the shop can put on a key of its own, in the order of every list, with the keys from the start. */
export const defaultShortcuts = {
  help: 'F1',
  settings: 'F2',
  syncData: 'F5',
  clearCart: 'F9',
  minimize: 'F7',
  receiptToggle: 'F12',
  delete: 'I',
  quantity: '*',
  quantityAdd: '+',
  quantityMinus: '-',
  hold: 'P',
  restore: 'O',
  gift: 'S',
  reprintLast: 'Y',
  queryOrder: 'R',
  memberTrade: 'M',
  openCashBox: 'C',
  priceModify: 'F6',
} as const;

export type ShortcutAction = keyof typeof defaultShortcuts;

export const shortcutActions = Object.keys(defaultShortcuts) as ShortcutAction[];

export interface ShortcutConfig {
  action: ShortcutAction;
  defaultKey: string;
  /** Null while the default applies. */
  customKey: string | null;
}

export const effectiveKey = ({ customKey, defaultKey }: ShortcutConfig): string => customKey ?? defaultKey;
