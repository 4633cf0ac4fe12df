/*
 * Runs the queue of spoken announcements: filling it, playing, pausing and stopping it, and
 * choosing how it repeats. The queue and its position live in the shared PromoBroadcastService,
 * and the repeat choices in the stored settings, so the dialog holds no state of its own and shows
 * the present state whenever it is opened. The helpers above the dialog call the service and turn
 * its results and errors into toasts. The buttons that start the queue check the speech engine
 * first.
 */
import { observer } from 'mobx-react-lite';
import { S } from '../../l10n/localization-service';
import { saveSettings, setting } from '../../services/shell/stored-settings';
import { type BroadcastItem, PromoBroadcastService } from '../../services/voice/promo-broadcast-service';
import { Speech } from '../../services/voice/speech';
import { TtsService } from '../../services/voice/tts-service';
import { errorText } from '../../utils/error-text';
import { shared } from '../../utils/registry';
import { Badge } from '../kit/badge';
import { Dropdown } from '../kit/dropdown';
import { Segments } from '../kit/tabs';
import { TouchButton } from '../kit/touch-button';
import { CheckIcon, PauseIcon, PlayIcon, SpeakerIcon, StopIcon, TrashIcon } from '../shell/icons';
import { DialogFrame } from '../shell/layers/dialog-frame';
import { ask } from '../shell/layers/navigator';
import { CenteredToast } from '../shell/messages/centered-toast';
import { AddProductDialog } from './add-product-dialog';
import { CustomTextDialog } from './custom-text-dialog';
import { MusicPanel } from './music-panel';
import styles from './promo-broadcast-dialog.module.css';

/**
 * A function and not a constant, so that the labels are translated at each render. The dropdown
 * works with strings, while the setting is a number: 15 is offered as '15' and turned back with
 * Number when chosen.
 */
const intervals = () => [5, 10, 15, 30, 60].map((n) => ({ value: String(n), label: S('settings.promo_minutes', { n }) }));
/**
 * Strings for the dropdown here too, turned back into numbers before they are saved.
 */
const sizes = () => [3, 5, 8, 10].map((n) => ({ value: String(n), label: S('settings.promo_items_count', { n }) }));

/**
 * Speaks one text at once through Speech, without touching the queue or its position.
 */
const hear = (text: string): void => void shared(Speech).say(text);

/** Says why nothing will be heard. */
async function checkVoice(): Promise<void> {
  // Only warns: the caller goes on and starts the queue even when the engine did not initialize.
  if (!(await shared(TtsService).initialize())) CenteredToast.warning(S('settings.tts_desc_off'));
}

async function playAll(): Promise<void> {
  const service = shared(PromoBroadcastService);
  try {
    // Comes first, so that the warning about a silent engine is shown before the queue starts.
    await checkVoice();
    const count = await service.oneClickPlay();
    // Zero means there was nothing to announce. For any other result success is told only if the
    // service is playing by now, which is read after the wait; otherwise nothing is said.
    if (count === 0) CenteredToast.warning(S('settings.promo_nothing_fresh'));
    else if (service.isPlaying) CenteredToast.success(S('settings.promo_ai_started', { total: service.queue.length }));
  } catch (error) {
    CenteredToast.error(S('settings.promo_play_failed', { error: errorText(error) }));
  }
}

async function addAll(): Promise<void> {
  const service = shared(PromoBroadcastService);
  try {
    const count = await service.addAllWeighedProducts();
    // A null result passes without a message, while a count of 0 is still reported together with
    // the length of the queue.
    if (count !== null) CenteredToast.success(S('settings.promo_add_result', { count, total: service.queue.length }));
  } catch (error) {
    CenteredToast.error(S('settings.promo_add_failed', { error: errorText(error) }));
  }
}

/** What the shop hears: announcements and music. Both go on when it is closed. */
export const PromoBroadcastDialog = observer(function PromoBroadcastDialog() {
  // The methods clearQueue, pause and stopPlaying are given to buttons as bare functions, so they
  // have to work without their receiver.
  const service = shared(PromoBroadcastService);
  const { queue, isPlaying, isPaused } = service;
  // A pause counts here as part of playing: the badge and the stop button go by isPlaying alone,
  // and the main button offers to pause only while something is really spoken.
  const isSpeaking = isPlaying && !isPaused;
  // One button both starts and resumes; a paused queue must go through resume, as startPlaying is
  // meant for one that is not paused.
  const start = async (): Promise<void> => {
    await checkVoice();
    if (isPaused) service.resume();
    else service.startPlaying();
  };
  // The position shown is index + 1, held at the length of the queue: with three items, index 0
  // reads 1, and an index of 3 past the end still reads 3 and not 4. The interval can be chosen
  // only in loop mode 2, the loop over the whole list.
  return (
    <DialogFrame
      title={
        <>
          {S('settings.promo_title')} {isPlaying && <Badge color={isPaused ? 'warning' : 'success'}>{S(isPaused ? 'settings.promo_paused' : 'settings.promo_playing')}</Badge>}
        </>
      }
      icon={<SpeakerIcon size={24} />}
      width={750}
      height={650}
      actions={
        <>
          <TouchButton kind="softDanger" disabled={!queue.length} onClick={service.clearQueue}>{S('settings.promo_clear')}</TouchButton>
          <TouchButton onClick={() => void ask(CustomTextDialog, {})}>{S('settings.promo_custom')}</TouchButton>
          <TouchButton onClick={() => void ask(AddProductDialog, {})}>{S('settings.promo_add_product')}</TouchButton>
          <TouchButton kind="primary" onClick={addAll}>{S('settings.promo_one_click_add')}</TouchButton>
        </>
      }
    >
      <div className={styles.dialog}>
        <div className={styles.row}>
          {isSpeaking ? (
            <TouchButton icon={<PauseIcon size={20} />} onClick={service.pause}>{S('settings.promo_pause_tooltip')}</TouchButton>
          ) : (
            <TouchButton kind="primary" icon={<PlayIcon size={20} />} disabled={!queue.length} onClick={start}>{S(isPaused ? 'settings.promo_resume_tooltip' : 'settings.promo_start_tooltip')}</TouchButton>
          )}
          <TouchButton kind="softDanger" icon={<StopIcon size={20} />} disabled={!isPlaying} onClick={service.stopPlaying}>{S('settings.promo_stop_tooltip')}</TouchButton>
          <span className={styles.grow} role="status">
            {isPlaying ? S('settings.promo_progress', { current: Math.min(service.index + 1, queue.length), total: queue.length }) : S('settings.promo_total', { total: queue.length })}
          </span>
          <TouchButton kind="go" onClick={playAll}>{S('settings.promo_ai_play')}</TouchButton>
        </div>
        <div className={styles.row}>
          <Segments
            label={S('settings.promo_loop_mode')}
            choices={[{ value: 0, label: S('settings.promo_no_loop') }, { value: 1, label: S('settings.promo_single_loop') }, { value: 2, label: S('settings.promo_list_loop') }]}
            value={setting('promo_loop_mode')}
            onChange={(promo_loop_mode) => void saveSettings({ promo_loop_mode })}
          />
          {setting('promo_loop_mode') === 2 && <Dropdown width={130} label={S('settings.promo_interval')} choices={intervals()} value={String(setting('promo_loop_interval'))} onChange={(value) => void saveSettings({ promo_loop_interval: Number(value) })} />}
          <span className={styles.each}>
            {S('settings.promo_per_item')}
            <Dropdown width={110} label={S('settings.promo_per_item')} choices={sizes()} value={String(setting('promo_items_per_broadcast'))} onChange={(value) => void saveSettings({ promo_items_per_broadcast: Number(value) })} />
          </span>
        </div>
        <MusicPanel />
        <ul className={styles.queue}>
          {queue.map((item, place) => (
            <QueueRow key={item.id} item={item} place={place} isCurrent={isPlaying && service.index === place} isSpoken={isSpeaking && service.index === place} />
          ))}
          {!queue.length && <li className={styles.empty}>{S('settings.promo_queue_empty')}</li>}
        </ul>
      </div>
    </DialogFrame>
  );
});

/** So much of a text is shown, in characters. */
const inSight = 60;

/**
 * The list works out both flags, so a row needs no look at the service to draw itself.
 */
interface QueueRowProps {
  item: BroadcastItem;
  /**
   * Counted from zero; the row shows it plus one.
   */
  place: number;
  /** Also where it is paused. */
  isCurrent: boolean;
  /**
   * Implies isCurrent, but is false during a pause: the row then stays marked without the speaker
   * icon.
   */
  isSpoken: boolean;
}

/**
 * Being spoken wins over having been played, and that over the number, so an item repeated in a
 * loop shows the speaker and not the check mark. A text of 60 characters is shown whole, one of 61
 * is cut to 60 with dots after it; listening still speaks all of it. Removal goes by the item's
 * id, so it does not depend on the place in the queue. Each item type needs its own text under
 * settings.promo_kind_.
 */
const QueueRow = ({ item, place, isCurrent, isSpoken }: QueueRowProps) => (
  <li className={styles.item} data-current={isCurrent || undefined}>
    <span className={styles.place} data-state={isSpoken ? 'spoken' : item.played ? 'played' : undefined}>
      {isSpoken ? <SpeakerIcon size={18} /> : item.played ? <CheckIcon size={18} /> : place + 1}
    </span>
    <div className={styles.grow}>
      <strong dir="auto">{item.label}</strong>
      <p dir="auto">{item.text.length > inSight ? `${item.text.slice(0, inSight)}...` : item.text}</p>
    </div>
    <small className={styles.kind} data-kind={item.type}>{S(`settings.promo_kind_${item.type}`)}</small>
    <TouchButton size="small" icon={<SpeakerIcon size={20} />} aria-label={S('settings.promo_listen_tooltip')} onClick={() => hear(item.text)} />
    <TouchButton size="small" kind="softDanger" icon={<TrashIcon size={20} />} aria-label={S('settings.promo_delete_tooltip')} onClick={() => shared(PromoBroadcastService).removeItem(item.id)} />
  </li>
);
