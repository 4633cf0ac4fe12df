import { observer } from 'mobx-react-lite';
import { type ScaleBarcodeMode, ScaleBarcodeModeService } from '../../services/scales/scale-barcode-mode-service';
import { shared } from '../../utils/registry';
import { MessageBar } from '../shell/messages/message-bar';
import { BarcodeIcon } from './icons';
import styles from './scale-barcode-mode-card.module.css';

const modes: readonly { mode: ScaleBarcodeMode; title: string; hint: string; chosen: string }[] = [
  { mode: 'amount', title: '金额模式', hint: '条码中间5位=金额(分)', chosen: '已切换为金额模式：条码中间5位按「分」读取' },
  { mode: 'weight', title: '重量模式', hint: '条码中间5位=重量(克)', chosen: '已切换为重量模式：条码中间5位按「克」读取' },
];

/** How the till reads the labels that the shop's scales print. */
export const ScaleBarcodeModeCard = observer(function ScaleBarcodeModeCard() {
  const service = shared(ScaleBarcodeModeService);
  const choose = async ({ mode, chosen }: (typeof modes)[number]): Promise<void> => {
    if (mode === service.mode) return;
    await service.save(mode);
    MessageBar.show(chosen, { seconds: 2 });
  };
  return (
    <section className={styles.card}>
      <h3>
        <BarcodeIcon size={18} />
        扫码解析模式
      </h3>
      <div role="radiogroup" aria-label="扫码解析模式">
        {modes.map((choice) => (
          <button type="button" key={choice.mode} role="radio" aria-checked={choice.mode === service.mode} aria-label={`${choice.title}，${choice.hint}`} onClick={() => void choose(choice)}>
            <i />
            <span>
              {choice.title}
              <small>{choice.hint}</small>
            </span>
          </button>
        ))}
      </div>
    </section>
  );
});
