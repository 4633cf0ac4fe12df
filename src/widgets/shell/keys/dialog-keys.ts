import { shared } from '../../../utils/registry';
import { KeyPace } from './key-pace';
import { useKeys } from './keyboard';

interface DialogKeys {
  onCancel: () => void;
  onConfirm: (event: KeyboardEvent) => void;
  /** Through a list. */
  onMove?: (by: 1 | -1) => void;
  /** Whether a scanner may fill in a field here; elsewhere the Enter that ends a code confirms nothing. */
  takesScans?: boolean;
  /** What was scanned is no answer to this question: takes it out again. */
  onScanned?: () => void;
  /** For every other key. */
  onKey?: (event: KeyboardEvent) => boolean;
}

/** The keys that all dialogs of the keyboard till have. One that is held down counts once. */
export function useDialogKeys({ onCancel, onConfirm, onMove, takesScans = false, onScanned, onKey }: DialogKeys): void {
  useKeys((event) => {
    const { key, repeat } = event;
    const isArrow = key === 'ArrowUp' || key === 'ArrowDown';
    if (key === 'Enter') return pressEnter(event, onConfirm, { takesScans, onScanned });
    if (key !== 'Escape' && !(isArrow && onMove)) return onKey?.(event) ?? false;
    if (repeat) return true;
    if (isArrow) onMove?.(key === 'ArrowUp' ? -1 : 1);
    else onCancel();
    return true;
  });
}

/** Enter goes on, unless it ends a scanned code, is held down, or presses the button that Tab has led to. */
export function pressEnter(event: KeyboardEvent, confirm: (event: KeyboardEvent) => void, { takesScans = false, onScanned }: Pick<DialogKeys, 'takesScans' | 'onScanned'> = {}): boolean {
  if (event.repeat) return true;
  if (!takesScans && shared(KeyPace).isScanning) onScanned?.();
  else if (event.target instanceof HTMLButtonElement) return false;
  else confirm(event);
  return true;
}
