/*
 * Gives the cashier's settings two actions on the whole of what the recogniser knows: clearing it,
 * and handing it the catalogue beforehand. Both handlers stand outside the component, keep no
 * state, and report their outcome in a toast.
 */
import { observer } from 'mobx-react-lite';
import { S } from '../../l10n/localization-service';
import { ProductCatalogue } from '../../services/products/search/product-catalogue';
import { chosenRecogniser } from '../../services/recognition/chosen-recogniser';
import { setting } from '../../services/shell/stored-settings';
import { shared } from '../../utils/registry';
import { TouchButton } from '../kit/touch-button';
import { BroomIcon, InboxIcon, WarningIcon } from '../shell/icons';
import { confirm } from '../shell/layers/confirm';
import { CenteredToast } from '../shell/messages/centered-toast';
import styles from './pan-camera-card.module.css';

/**
 * A refused question ends this without a toast, since nothing was changed.
 */
async function forgetAll(): Promise<void> {
  const question = { title: S('settings.ai_clear_title'), icon: <WarningIcon />, content: <p className={styles.question}>{S('settings.ai_clear_question')}</p>, yes: S('settings.ai_clear_learned'), danger: true };
  if (!(await confirm(question))) return;
  // The inner await gets the recogniser that is chosen now, the outer one waits for its answer.
  // The success toast hangs on that answer, not merely on the call having ended.
  if (await (await chosenRecogniser()).clearAllLearned()) CenteredToast.success(S('settings.ai_cleared'));
  else CenteredToast.error(S('settings.ai_not_cleared'));
}

async function nameAll(): Promise<void> {
  // The service is imported on a press, so showing the buttons does not ask for it.
  const { TamsuAiService } = await import('../../services/recognition/tamsu-ai-service');
  const { products } = shared(ProductCatalogue);
  // Readiness is checked before the catalogue: with an engine that is not ready and no goods
  // either, the cashier is told of the engine.
  if (!shared(TamsuAiService).isInitialized) return CenteredToast.warning(S('settings.ai_pre_learn_not_ready'));
  if (!products.length) return CenteredToast.warning(S('settings.ai_pre_learn_empty'));
  if (await shared(TamsuAiService).preLearn(products)) CenteredToast.success(S('settings.ai_pre_learned', { count: products.length }));
  else CenteredToast.error(S('settings.ai_pre_learn_failed'));
}

/** What the engine knows, as a whole. Only a terminal's own library is told beforehand what goods there are. */
export const LearnedGoodsButtons = observer(function LearnedGoodsButtons() {
  return (
    <div className={styles.buttons}>
      <TouchButton kind="softDanger" icon={<BroomIcon size={20} />} onClick={forgetAll}>
        {S('settings.ai_clear_learned')}
      </TouchButton>
      {setting('ai_recognition_provider') !== 'local' && (
        <TouchButton kind="soft" icon={<InboxIcon size={20} />} onClick={nameAll}>
          {S('settings.ai_pre_learn_btn')}
        </TouchButton>
      )}
    </div>
  );
});
