/*
 * Shows the current language on a button and lets the user pick another. The dialog's answer comes
 * back through `ask` to `chooseLanguage`, which hands it to the localization service; the button
 * keeps no choice itself.
 */
import { observer } from 'mobx-react-lite';
import { AppLanguage, LocalizationService } from '../../l10n/localization-service';
import { debugLog } from '../../utils/debug-logger';
import { shared } from '../../utils/registry';
import { DialogFrame } from './layers/dialog-frame';
import { CheckIcon, LanguageIcon } from './icons';
import styles from './language-selector.module.css';
import { ask, type DialogProps } from './layers/navigator';

export const LanguageSelector = observer(function LanguageSelector({ compact = false }: { compact?: boolean }) {
  return (
    <button type="button" className={compact ? styles.compact : styles.selector} onClick={() => void chooseLanguage()}>
      <LanguageIcon size={compact ? 16 : 20} />
      {shared(LocalizationService).currentLanguage.nativeName}
    </button>
  );
});

export async function chooseLanguage(): Promise<void> {
  try {
    const language = await ask(LanguageDialog, {});
    // Undefined when the dialog was dismissed: the language then stays as it is. Awaited here, so
    // that a failed switch is logged below, since the button drops the promise.
    if (language) await shared(LocalizationService).setLanguage(language);
  } catch (error) {
    debugLog(`❌ 切换语言失败: ${String(error)}`);
  }
}

function LanguageDialog({ close }: DialogProps<AppLanguage>) {
  // Compared by identity below: unless it is one of the objects in `AppLanguage`, no row is
  // marked.
  const current = shared(LocalizationService).currentLanguage;
  return (
    <DialogFrame title="选择语言 / Select Language" width={400}>
      {Object.values(AppLanguage).map((language) => (
        <button type="button" key={language.code} className={language === current ? styles.chosen : styles.choice} onClick={() => close(language)}>
          <span className={styles.mark}>{language === current && <CheckIcon size={22} />}</span>
          <span lang={language.locale}>{language.nativeName}</span>
        </button>
      ))}
    </DialogFrame>
  );
}
