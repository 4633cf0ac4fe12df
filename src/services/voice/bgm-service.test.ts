import { afterEach, expect, test, vi } from 'vitest';
import { startTill } from '../../../test/till';
import { shared } from '../../utils/registry';
import { BgmService } from './bgm-service';

/** As browsers do: a pause refuses what was just begun. */
class Player {
  static canPlay = true;
  ended = false;
  private refuse: (error: Error) => void = () => undefined;
  constructor(readonly src: string) {}
  play(): Promise<void> {
    return new Promise((resolve, reject) => {
      this.refuse = reject;
      // Settles a tick later, so a pause in between wins; once settled, a refusal changes nothing.
      setTimeout(() => (Player.canPlay ? resolve() : reject(new Error('NotSupportedError'))));
    });
  }
  pause(): void {
    this.refuse(new Error('AbortError'));
  }
}

afterEach(() => vi.unstubAllGlobals());

test('each try of a piece that cannot be played says so; a double tap on another does not', async () => {
  await startTill();
  vi.stubGlobal('Audio', Player);
  const music = shared(BgmService);
  await music.addMusic(new File(['no music'], 'broken.mp3'));
  Player.canPlay = false;
  // The failed first try releases its player, so `playOrResume` has nothing to resume and opens
  // the piece anew.
  expect([await music.play(), await music.playOrResume(), music.isPlaying]).toEqual([false, false, false]);
  Player.canPlay = true;
  expect([await Promise.all([music.play(), music.play()]), music.isPlaying]).toEqual([[true, true], true]);
  // The pause comes while the file is still being read: its turn is outdated, so no player is
  // made.
  const opening = music.play();
  music.pause();
  await opening;
  expect(music.isPlaying).toBe(false);
});

test('pieces of two albums can have one name; the same piece is kept once', async () => {
  await startTill();
  const music = shared(BgmService);
  const added = [await music.addMusic(new File(['one'], '01.mp3')), await music.addMusic(new File(['one'], '01.mp3')), await music.addMusic(new File(['another'], '01.mp3'))];
  // Size decides: three bytes twice is the same piece, seven bytes get the next free number.
  expect([added, music.playlist.map(({ name }) => name)]).toEqual([[true, false, true], ['01.mp3', '2 01.mp3']]);
});
