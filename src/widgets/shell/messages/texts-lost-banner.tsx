import { observer } from 'mobx-react-lite';
import { LocalizationService } from '../../../l10n/localization-service';
import { shared } from '../../../utils/registry';
import styles from './host-lost-banner.module.css';

/** Says why the screen shows names of texts. In no language of the till: those are what is missing. */
export const TextsLostBanner = observer(function TextsLostBanner() {
  if (shared(LocalizationService).translations.size) return null;
  return (
    <div className={styles.banner} role="alert">
      语言文件无法读取，请切换语言或重新安装收银程序。
      <br />
      The texts cannot be read. Choose another language, or install the till again.
    </div>
  );
});
