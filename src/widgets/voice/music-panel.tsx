/*
 * Controls the background music through the shared BgmService: play and pause, volume, looping and
 * the playlist. Volume and looping are read from the stored settings, while the playlist, the
 * current index and the playing state come from the service. Whether the list is unfolded is the
 * panel's own state and is lost at unmount. Pieces are played and removed by their position in the
 * list, not by their path.
 */
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { S } from '../../l10n/localization-service';
import { saveSettings, setting } from '../../services/shell/stored-settings';
import { BgmService } from '../../services/voice/bgm-service';
import { errorText } from '../../utils/error-text';
import { shared } from '../../utils/registry';
import { TouchButton } from '../kit/touch-button';
import { chooseFiles } from '../kit/workbook';
import { PauseIcon, PlayIcon, PlusIcon, TrashIcon } from '../shell/icons';
import { CenteredToast } from '../shell/messages/centered-toast';
import styles from './promo-broadcast-dialog.module.css';

/**
 * Takes the result that play and playOrResume resolve to: true passes in silence, false raises the
 * error message.
 */
const tellFailure = (isHeard: boolean): void => void (isHeard || CenteredToast.error(S('settings.promo_bgm_failed')));

async function addMusic(): Promise<void> {
  try {
    // Files are added one after another, in the order chosen. The first that fails ends the loop:
    // of three files with a bad second one, the third is not tried and one message appears.
    for (const file of await chooseFiles('audio/*')) await shared(BgmService).addMusic(file);
  } catch (error) {
    CenteredToast.error(`${S('settings.promo_bgm_not_added')}: ${errorText(error)}`);
  }
}

/** The shop's music: its list is out of the way until it is wanted. */
export const MusicPanel = observer(function MusicPanel() {
  // The pause button gets music.pause as a bare function, so that method has to work without its
  // receiver.
  const music = shared(BgmService);
  const [isOpen, setOpen] = useState(false);
  // The play button is hidden only when the list is empty and nothing plays; a piece that still
  // sounds can thus be paused after the list was emptied. A row is marked as current only while
  // music plays, whatever index says.
  const { playlist, isPlaying } = music;
  // Runs from 0 to 1 in steps of 0.1 and is shown as a rounded percentage: 0.7 reads 70%.
  const volume = setting('bgm_volume');
  return (
    <section className={styles.music}>
      <div className={styles.row}>
        <button type="button" className={styles.fold} aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
          {S('settings.promo_bgm_title')}
          {isPlaying && <small>{S('settings.promo_bgm_playing')}</small>}
        </button>
        {(playlist.length > 0 || isPlaying) &&
          (isPlaying ? (
            <TouchButton size="small" icon={<PauseIcon size={20} />} aria-label={S('settings.promo_bgm_pause')} onClick={music.pause} />
          ) : (
            <TouchButton size="small" icon={<PlayIcon size={20} />} aria-label={S('settings.promo_bgm_play')} onClick={() => music.playOrResume().then(tellFailure)} />
          ))}
      </div>
      {isOpen && (
        <>
          <div className={styles.row}>
            <label className={styles.row}>
              {S('settings.promo_bgm_volume')}
              <input type="range" min={0} max={1} step={0.1} value={volume} onChange={({ target }) => void music.setVolume(Number(target.value))} />
              {Math.round(volume * 100)}%
            </label>
            <TouchButton size="small" kind={setting('bgm_looping') ? 'soft' : 'plain'} aria-pressed={setting('bgm_looping')} onClick={() => saveSettings({ bgm_looping: !setting('bgm_looping') })}>
              {S('settings.promo_bgm_loop')}
            </TouchButton>
            <span className={styles.grow}>{S('settings.promo_bgm_playlist', { count: playlist.length })}</span>
            <TouchButton size="small" icon={<PlusIcon size={20} />} onClick={addMusic}>{S('settings.promo_bgm_add')}</TouchButton>
          </div>
          <ul className={styles.pieces}>
            {playlist.map(({ path, name }, place) => (
              <li key={path} className={styles.row} data-current={(isPlaying && place === music.index) || undefined}>
                <button type="button" className={styles.fold} onClick={() => void music.play(place).then(tellFailure)}>{name}</button>
                <TouchButton size="small" kind="softDanger" icon={<TrashIcon size={20} />} aria-label={S('settings.promo_bgm_remove')} onClick={() => music.removeMusic(place)} />
              </li>
            ))}
            {!playlist.length && <li className={styles.empty}>{S('settings.promo_bgm_empty')}</li>}
          </ul>
        </>
      )}
    </section>
  );
});
