/*
 * Offers the two scan modes as a radio group and saves the one tapped. The checked button follows
 * the service's mode, not a state of its own, so the card redraws when the service changes it.
 */
import { observer } from 'mobx-react-lite';
import { S } from '../../l10n/localization-service';
import { type ScaleBarcodeMode, ScaleBarcodeModeService } from '../../services/scales/scale-barcode-mode-service';
import { shared } from '../../utils/registry';
import { MessageBar } from '../shell/messages/message-bar';
import { BarcodeIcon } from './icons';
import styles from './scale-barcode-mode-card.module.css';

/**
 * The modes stand in this order on the card. Each needs three texts, built from its name: for
 * 'weight' these are scan_weight, scan_weight_hint and scan_weight_chosen.
 */
const modes: readonly ScaleBarcodeMode[] = ['amount', 'weight'];

/** How the till reads the labels that the shop's scales print. */
export const ScaleBarcodeModeCard = observer(function ScaleBarcodeModeCard() {
  const service = shared(ScaleBarcodeModeService);
  const choose = async (mode: ScaleBarcodeMode): Promise<void> => {
    // A tap on the mode already in force neither saves nor shows a message.
    if (mode === service.mode) return;
    // The message waits for the save, so a save that rejects is not announced as done.
    await service.save(mode);
    MessageBar.show(S(`label_editor.scan_${mode}_chosen`), { seconds: 2 });
  };
  return (
    <section className={styles.card}>
      <h3>
        <BarcodeIcon size={18} />
        {S('label_editor.scan_mode')}
      </h3>
      <div role="radiogroup" aria-label={S('label_editor.scan_mode')}>
        {modes.map((mode) => (
          <button type="button" key={mode} role="radio" aria-checked={mode === service.mode} aria-label={`${S(`label_editor.scan_${mode}`)}，${S(`label_editor.scan_${mode}_hint`)}`} onClick={() => void choose(mode)}>
            <i />
            <span>
              {S(`label_editor.scan_${mode}`)}
              <small>{S(`label_editor.scan_${mode}_hint`)}</small>
            </span>
          </button>
        ))}
      </div>
    </section>
  );
});
