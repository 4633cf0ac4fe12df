import { shared } from '../../utils/registry';
import { useKeys } from '../shell/keyboard';
import { KeyPace } from './key-pace';

interface DialogKeys {
  onCancel: () => void;
  onConfirm: (event: KeyboardEvent) => void;
  /** Through a list. */
  onMove?: (by: 1 | -1) => void;
  /** Whether a scanner may fill in a field here; elsewhere the Enter that ends a code confirms nothing. */
  takesScans?: boolean;
  /** For every other key. */
  onKey?: (event: KeyboardEvent) => boolean;
}

/** The keys that all dialogs of the keyboard till have. One that is held down counts once. */
export function useDialogKeys({ onCancel, onConfirm, onMove, takesScans = false, onKey }: DialogKeys): void {
  useKeys((event) => {
    const { key, repeat } = event;
    if (!repeat) shared(KeyPace).press(event);
    const isArrow = key === 'ArrowUp' || key === 'ArrowDown';
    if (key !== 'Escape' && key !== 'Enter' && !(isArrow && onMove)) return onKey?.(event) ?? false;
    if (repeat) return true;
    if (key === 'Escape') onCancel();
    else if (isArrow) onMove?.(key === 'ArrowUp' ? -1 : 1);
    else if (takesScans || !shared(KeyPace).isScanning) onConfirm(event);
    return true;
  });
}
