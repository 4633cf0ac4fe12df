/*
 * Shows one of five settings tabs, chosen by tap or by F1 to F5. Both ways go through open, which
 * checks the right before it changes the index, so a refused tab leaves the current one as it is.
 * The isForm mark of a tab decides how the screen is left: without it there is an OK button and
 * Enter closes too, with it both are gone and what remains is the back button or the closing of
 * the layer.
 */
import { observer } from 'mobx-react-lite';
import { type ReactNode, useState } from 'react';
import { S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';
import type { NamedRight } from '../../models/pos-rights';
import { PermissionService } from '../../services/session/permission-service';
import { shared } from '../../utils/registry';
import { tillMessages } from '../../widgets/cart/till-messages';
import { ShortcutSettingsWidget } from '../../widgets/keyboard-till/shortcut-settings-widget';
import { PrinterSettingsWidget } from '../../widgets/printing/printer-settings-widget';
import { TouchButton } from '../../widgets/kit/touch-button';
import { ConstructionIcon } from '../../widgets/shell/icons';
import { useKeys, useLayerRules } from '../../widgets/shell/keys/keyboard';
import { navigator } from '../../widgets/shell/layers/navigator';
import { ReceiptTemplateScreen } from '../printing/receipt-template-screen';
import styles from './keyboard-settings-screen.module.css';
import { ModeSettings } from './mode-settings';

interface Tab {
  /**
   * Also the React key of the tab button, so no two tabs may share a label.
   */
  label: TextKey;
  /** Everybody may open it when absent. */
  needed?: NamedRight;
  /** What is typed there has a key of its own that saves it: only leaving drops it. */
  isForm?: true;
  /**
   * A function, so that the elements of a tab are made only while it is the current one.
   */
  content: () => ReactNode;
}

/**
 * The place in this list is the function key: the first tab is F1, the third F3. A sixth tab would
 * need a wider pattern in the key handler, and with fewer than five a key could point past the
 * end, which the "!" in open hides from the compiler.
 */
const tabs: readonly Tab[] = [
  { label: 'keyboard.settings.shortcuts', content: () => <ShortcutSettingsWidget /> },
  { label: 'keyboard.settings.hardware', needed: { right: ['settings', 'printer'], name: 'settings.tab_printer' }, isForm: true, content: () => <PrinterSettingsWidget /> },
  { label: 'keyboard.settings.receipts', needed: { right: ['settings', 'receipt'], name: 'settings.tab_receipt' }, isForm: true, content: () => <ReceiptTemplateScreen /> },
  { label: 'keyboard.settings.labels', content: () => <PriceTags /> },
  { label: 'keyboard.settings.mode', content: () => <ModeSettings /> },
];

/** The settings of the keyboard till, worked like it. Each tab stores what is its own. */
export const KeyboardSettingsScreen = observer(function KeyboardSettingsScreen() {
  // The first tab opens without a check of rights, which holds because it needs none. A tab with
  // needed must not be moved to the front without adding that check.
  const [current, setCurrent] = useState(0);
  // The index is also the key of the main element below, so a change of tab mounts the content
  // anew and drops whatever was typed but not saved.
  const { content, isForm } = tabs[current]!;
  const close = () => navigator().pop();
  const open = (index: number): void => {
    const { needed } = tabs[index]!;
    // The right is checked on opening and not on drawing, so every tab has its button. Refused, it
    // reports the name of the right and returns before the index changes; a tab without needed
    // goes straight through.
    if (needed && !shared(PermissionService).hasPosPermission(...needed.right)) return tillMessages.noPermission(needed.name);
    setCurrent(index);
  };
  useKeys(({ key }) => {
    // Matches the whole name of the key: "F3" gives "3" and so index 2, while "F10" gives nothing.
    const tab = /^F([1-5])$/.exec(key)?.[1];
    if (tab) open(Number(tab) - 1);
    // True for F1 to F5 even when the tab was refused, as the key has been answered by the
    // message. For other keys it is false.
    return tab !== undefined;
  });
  // Whatever has the cursor takes its Enter itself.
  useLayerRules({ onConfirm: ({ target }) => !isForm && target === document.body && close(), onClose: close });
  return (
    <div className={styles.screen}>
      <header className={styles.header}>
        <TouchButton onClick={close}>{S('keyboard.key.back')}</TouchButton>
        <h1>{S('keyboard.settings.title')}</h1>
      </header>
      <nav className={styles.tabs} role="tablist">
        {tabs.map(({ label }, index) => (
          <button type="button" role="tab" key={label} aria-selected={index === current} onClick={() => open(index)}>
            {S(label)}
          </button>
        ))}
      </nav>
      <main className={styles.content} key={current}>
        {content()}
      </main>
      {!isForm && (
        <footer className={styles.footer}>
          <TouchButton kind="go" onClick={close}>
            {S('keyboard.key.ok')}
          </TouchButton>
        </footer>
      )}
    </div>
  );
});

const PriceTags = () => (
  <div className={styles.toCome}>
    <ConstructionIcon size={72} />
    <h2>{S('keyboard.settings.labels_title')}</h2>
    {S('keyboard.settings.to_come')}
  </div>
);
