import { KeyboardShortcutService } from '../../services/shortcuts/keyboard-shortcut-service';
import { nameOfKey } from '../../services/shortcuts/key-names';
import type { ShortcutAction } from '../../services/shortcuts/shortcut-table';
import { shared } from '../../utils/registry';
import type { ScanInput } from '../../widgets/cart/scan-input';
import { isModifier, KeyPace, scannerGap } from '../../widgets/shell/keys/key-pace';

export type TillAction = ShortcutAction | 'escape';

/** They keep their meaning, whatever the shop has put on them. */
const fixedKeys: Readonly<Record<string, TillAction>> = {
  ESC: 'escape',
  F1: 'help',
  F2: 'settings',
  F5: 'syncData',
  F6: 'priceModify',
  F7: 'minimize',
  F9: 'clearCart',
  F12: 'receiptToggle',
  S: 'gift',
  C: 'openCashBox',
  DELETE: 'delete',
  '+': 'quantityAdd',
  '-': 'quantityMinus',
};

type TillKey = Pick<KeyboardEvent, 'key' | 'code' | 'shiftKey' | 'ctrlKey' | 'altKey' | 'metaKey' | 'repeat'>;

interface Targets {
  scan: ScanInput;
  run: (action: string) => void;
  enter: () => void;
  select: (by: 1 | -1) => void;
}

/**
 * Sends each key to what it means: a function, a step in the cart, or the code that is typed or scanned. What could be the
 * first character of a scan waits until no other key has followed it.
 */
export class KeyDispatch {
  private held: { event: TillKey; action: string; timer: ReturnType<typeof setTimeout> } | null = null;

  constructor(private readonly targets: Targets) {}

  handle(event: TillKey): boolean {
    const { key, ctrlKey, altKey, metaKey, repeat } = event;
    const { scan, enter, select } = this.targets;
    if (repeat) return key !== 'Backspace' || scan.type(event);
    if (ctrlKey || altKey || metaKey || isModifier(key)) return false;
    const isBurst = shared(KeyPace).isQuick;
    this.release(isBurst);

    const fixed = isBurst ? null : fixedAction(event);
    if (fixed) this.take(event, fixed);
    else if (key === 'Enter') enter();
    else if (key === 'ArrowUp') select(-1);
    else if (key === 'ArrowDown') select(1);
    else {
      const action = isBurst ? null : shared(KeyboardShortcutService).handleKeyEvent(event);
      if (!action) return scan.type(event);
      this.take(event, action);
    }
    return true;
  }

  dispose(): void {
    clearTimeout(this.held?.timer);
    this.held = null;
  }

  private take(event: TillKey, action: string): void {
    const { run } = this.targets;
    // Scanners type on the main block of a keyboard.
    if (event.key.length !== 1 || event.code.startsWith('Numpad')) return run(action);
    const timer = setTimeout(() => this.release(false), scannerGap);
    this.held = { event, action, timer };
  }

  private release(isScanned: boolean): void {
    const { held } = this;
    if (!held) return;
    this.dispose();
    if (isScanned) this.targets.scan.type(held.event);
    else this.targets.run(held.action);
  }
}

/** "=" stands for "+" in the table only. */
const fixedAction = (event: TillKey): TillAction | null => (event.key === '=' ? null : (fixedKeys[nameOfKey(event) ?? ''] ?? null));
