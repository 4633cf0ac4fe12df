/*
 * Puts voice entry of goods into one frame, reached either as a dialog or as a view of a page;
 * both wrap the same VoiceProducts and differ in how they leave and in the embedded flag. One
 * VoiceProductEntry is made per mounted VoiceProducts and passed down to the list, the status
 * text, the buttons and the panel, so they share its state. The aside takes the speech and hands
 * the ready lines to takeAll, while ItemPanel fills the main place of the frame.
 */
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { S } from '../../../l10n/localization-service';
import { VoiceProductEntry } from '../../../services/voice/entry/voice-product-entry';
import { confirm } from '../../shell/layers/confirm';
import type { DialogProps, PageProps } from '../../shell/layers/navigator';
import { MicrophoneIcon, StopIcon } from '../../shell/icons';
import { Segments } from '../../kit/tabs';
import { TouchButton } from '../../kit/touch-button';
import { Wheel } from '../../kit/wheel';
import { EntryFrame, type EntryPlace } from './entry-frame';
import { modes } from './entry-modes';
import { ItemList } from './item-list';
import { ItemPanel } from './item-panel';
import { takeAll } from './take-lines';
import styles from './voice-product.module.css';

/**
 * Sets the order of the tabs. Each name must also be a key of modes, which gives the tab its
 * label.
 */
const modeNames = ['create', 'price', 'stock'] as const;

/** Goods, prices and deliveries by voice, above whatever page is open. */
export const VoiceProductDialog = ({ close }: DialogProps<void>) => <VoiceProducts leave={() => close()} />;

/** The same as a view of a page, which gives the way back: `args.goHome`. */
export const VoiceProductView = ({ args }: PageProps) => <VoiceProducts embedded leave={args.goHome as () => void} />;

const VoiceProducts = observer(function VoiceProducts(place: EntryPlace) {
  // The initializer function runs once per mount, so a new render keeps the same entry and what
  // was dictated into it.
  const [entry] = useState(() => new VoiceProductEntry());
  useEffect(() => {
    void entry.open();
    // React calls this at unmount as a bare function, so close must not need entry as its
    // receiver. The same holds for setMode below.
    return entry.close;
  }, [entry]);
  const { mode, ready } = entry;
  const { batch } = modes[mode];
  // Anything but a yes, a dismissed question included, leaves the list as it is.
  const clear = async (): Promise<void> => {
    if (await confirm({ title: S('dialogs.voice_product.clear_list'), content: S('dialogs.voice_product.clear_question'), yes: S('dialogs.voice_product.clear'), danger: true })) entry.clear();
  };
  // Clearing depends on items, taking on ready: with two lines ready the batch button ends in (2),
  // with none it is disabled and shows no number.
  const aside = (
    <>
      <Segments label={S('dialogs.voice_product.title')} choices={modeNames.map((value) => ({ value, label: S(modes[value].label) }))} value={mode} onChange={entry.setMode} />
      <ItemList entry={entry} />
      <Heard entry={entry} />
      <div className={styles.buttons}>
        <VoiceButton entry={entry} />
        <TouchButton kind="softDanger" size="large" disabled={!entry.items.length} onClick={clear}>
          {S('dialogs.voice_product.clear')}
        </TouchButton>
      </div>
      <TouchButton kind="primary" wide disabled={!ready.length} busy={entry.isTaking} onClick={() => takeAll(entry)}>
        {S(batch)}
        {ready.length > 0 && ` (${ready.length})`}
      </TouchButton>
    </>
  );
  return (
    <EntryFrame {...place} title={S('dialogs.voice_product.title')} subtitle={S('dialogs.voice_product.subtitle')} icon={<MicrophoneIcon size={24} />} aside={aside}>
      <ItemPanel entry={entry} leave={place.leave} />
    </EntryFrame>
  );
});

const VoiceButton = observer(function VoiceButton({ entry }: { entry: VoiceProductEntry }) {
  const { recording } = entry;
  // While recording is 'starting' the button is busy but still in its speak form; only 'on' turns
  // it into the stop button.
  const isOn = recording === 'on';
  return (
    <TouchButton kind={isOn ? 'danger' : 'primary'} size="large" busy={recording === 'starting'} icon={isOn ? <StopIcon size={24} /> : <MicrophoneIcon size={24} />} onClick={() => void (isOn ? entry.stopRecording() : entry.startRecording())}>
      {S(isOn ? 'dialogs.voice_product.click_stop' : 'dialogs.voice_product.click_speak')}
    </TouchButton>
  );
});

/** What goes on, and what was understood. */
const Heard = observer(function Heard({ entry: { status, isProcessing, recording, isLoud, recognizedText } }: { entry: VoiceProductEntry }) {
  // The loudness is read in this small observer alone, so its changes do not render the whole
  // entry again. An undefined data-fault leaves the attribute out.
  return (
    <div className={styles.heard} data-fault={status.isFault || undefined}>
      <p role={status.isFault ? 'alert' : 'status'}>
        {isProcessing && <Wheel size={16} />}
        {status.text}
        {recording === 'on' && isLoud && ' 🔊'}
      </p>
      {recognizedText && <q>{recognizedText}</q>}
    </div>
  );
});
