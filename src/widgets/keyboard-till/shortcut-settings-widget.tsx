/*
 * Shows the actions of the keyboard till in three columns and lets a new key name be typed for
 * each. Focus on a field sets which action is edited; from then on take receives the key presses,
 * and type keeps the unsaved name in typed, over the stored one. Each change is checked for
 * conflicts at once, and Enter checks again before the service stores the name.
 */
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { S } from '../../l10n/localization-service';
import { latinKey } from '../../services/shortcuts/key-names';
import { KeyboardShortcutService } from '../../services/shortcuts/keyboard-shortcut-service';
import { effectiveKey, type ShortcutAction, shortcutActions, type ShortcutConfig } from '../../services/shortcuts/shortcut-table';
import { shared } from '../../utils/registry';
import { tillMessages } from '../cart/till-messages';
import { IconButton } from '../kit/icon-button';
import { CloseIcon, WarningIcon } from '../shell/icons';
import { useKeys } from '../shell/keys/keyboard';
import styles from './shortcut-settings-widget.module.css';

const longestName = 6;

/**
 * An action that is not in the table has no translation and is named by its raw text.
 */
const nameOf = (action: string): string => (shortcutActions.includes(action as ShortcutAction) ? S(`keyboard.action.${action as ShortcutAction}`) : action);

/** Where the shop puts its own keys on the actions of the keyboard till. Enter stores the one that is typed. */
export const ShortcutSettingsWidget = observer(function ShortcutSettingsWidget() {
  const service = shared(KeyboardShortcutService);
  // The service is initialized before its configs are read, and both happen once, on the first
  // drawing.
  const [configs] = useState(() => {
    service.initialize();
    return service.getAllConfigs();
  });
  // Names typed so far, by action. An action without an entry shows its effective key; an empty
  // text is an entry too and shows an empty field.
  const [typed, setTyped] = useState<Partial<Record<ShortcutAction, string>>>({});
  const [editing, setEditing] = useState<ShortcutAction | null>(null);
  /** Whether the next key goes on with the name; else it takes its place. */
  const [isTyping, setTyping] = useState(false);
  const [conflict, setConflict] = useState<string | null>(null);

  /** Answers whether the key is free. */
  const check = (action: ShortcutAction, key: string): boolean => {
    // An empty key gives an empty holder, so it counts as free here and takes away an earlier
    // warning; save refuses it separately.
    const holder = key && service.getConflictAction(key, action);
    setConflict(holder ? S('keyboard.settings.key_taken', { key, action: nameOf(holder) }) : null);
    return !holder;
  };
  const type = (action: ShortcutAction, text: string): void => {
    // Anything past the sixth character is cut off, so a seventh key press leaves the name as it
    // was.
    const key = text.slice(0, longestName);
    setTyped({ ...typed, [action]: key });
    setTyping(true);
    check(action, key);
  };
  // Nothing is stored for an empty or taken key. If that happens, or the service answers false,
  // the field keeps the focus, and the next character starts a new name.
  const save = async (action: ShortcutAction, key: string): Promise<void> => {
    setTyping(false);
    if (!key || !check(action, key) || !(await service.saveShortcut(action, key))) return;
    // Leaving the field runs its onBlur, which ends the editing, so later keys are no longer taken
    // as part of a name.
    (document.activeElement as HTMLElement | null)?.blur();
    tillMessages.center(S('keyboard.settings.key_saved'), 'green');
  };
  // Answers whether the key was used. With no field in focus, or with Ctrl, Alt or Meta held, it
  // answers false and leaves the key alone.
  const take = (event: KeyboardEvent): boolean => {
    if (!editing || event.ctrlKey || event.altKey || event.metaKey) return false;
    const key = latinKey(event);
    const before = typed[editing] ?? effectiveKey(configs.find(({ action }) => action === editing)!);
    if (key === 'Enter') return void save(editing, before), true;
    if (key === 'Backspace') return type(editing, before.slice(0, -1)), true;
    if (!/^\w$/.test(key)) return false;
    // If a field shows AB when it gets the focus, c makes it C and a following d makes it CD.
    // Backspace as the first key shortens AB to A instead and counts as typing, so c then gives
    // AC. Only single letters, digits and the underscore get this far.
    type(editing, (isTyping ? before : '') + key.toUpperCase());
    return true;
  };
  // The remembered function puts back the typed names as they were at this drawing.
  useKeys(take, { remember: () => () => setTyped(typed) });

  // Rounded up so that three columns hold everything: ten actions make columns of 4, 4 and 2.
  const column = Math.ceil(configs.length / 3);
  const field = (config: ShortcutConfig) => {
    const { action, customKey } = config;
    return (
      <div key={action} className={styles.row} data-editing={action === editing || undefined} data-custom={customKey !== null || undefined}>
        <span id={`key-${action}`}>{S(`keyboard.action.${action}`)}</span>
        {/* Not a text field: an input method would write words with these letters. */}
        <div role="textbox" tabIndex={0} aria-labelledby={`key-${action}`} onFocus={() => (setEditing(action), setTyping(false))} onBlur={() => setEditing(null)}>
          {typed[action] ?? effectiveKey(config)}
        </div>
      </div>
    );
  };
  return (
    <section className={styles.panel}>
      {conflict && (
        <p className={styles.conflict} role="alert">
          <WarningIcon size={22} />
          {conflict}
          <IconButton aria-label={S('common.close')} onClick={() => setConflict(null)}>
            <CloseIcon size={20} />
          </IconButton>
        </p>
      )}
      <div className={styles.columns}>
        {[0, 1, 2].map((index) => (
          <div key={index}>{configs.slice(index * column, (index + 1) * column).map(field)}</div>
        ))}
      </div>
    </section>
  );
});
