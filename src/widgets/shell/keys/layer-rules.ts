/** What becomes of a scanned code: refused aloud, written into the field with the cursor, or handed to a function. */
export type Scans = 'refuse' | 'fields' | ((code: string) => void);

/** What Enter, Escape and a scanner do while a page or a dialog is in front. */
export interface LayerRules {
  /** What Enter does, unless a button has the focus: then that button is pressed. */
  onConfirm?: (event: KeyboardEvent) => void;
  /** What cannot be undone: Enter alone never confirms it. */
  danger?: boolean;
  /** Milliseconds in front before Enter confirms: for what must not be agreed to unread, or takes money. */
  enterAfter?: number;
  /** Refused unless said otherwise. Either way nothing of a code stays in a field that is not meant for it; one that always is bears `data-codes`. */
  scans?: Scans;
  /** What Escape does. Without it Escape closes a dialog that may be dismissed. */
  onClose?: () => void;
}
