import { makeAutoObservable, runInAction } from 'mobx';
import { platform } from '../../platform';
import { folders } from '../../platform/files';
import { debugLog } from '../../utils/debug-logger';
import { saveSettings, setting } from '../shell/stored-settings';

const folder = `${folders.documents}/music`;
const listKey = 'bgm_playlist';

const nameOf = (path: string): string => path.slice(path.lastIndexOf('/') + 1);

/** The shop's music, one piece after the other. It goes on whatever page is shown, and under what the till says. */
export class BgmService {
  index = 0;
  isPlaying = false;
  private player: HTMLAudioElement | null = null;
  /** The piece in the player, also when it was taken off the list. */
  private loaded = '';
  /** Grows with each tap: what was begun before is not heard any more. */
  private turn = 0;

  constructor() {
    makeAutoObservable<this, 'player' | 'loaded' | 'turn'>(this, { player: false, loaded: false, turn: false }, { autoBind: true });
  }

  get playlist(): readonly { path: string; name: string }[] {
    return (platform.preferences.getStrings(listKey) ?? []).map((path) => ({ path, name: nameOf(path) }));
  }

  /** Keeps a copy of the file: it may lie on a stick that is taken away. False where it is there already. */
  async addMusic(file: File): Promise<boolean> {
    const name = file.name.replaceAll(/[\\/]/g, '_');
    let path = `${folder}/${name}`;
    // Many albums have a piece that is called 01.mp3.
    for (let number = 2; this.playlist.some((piece) => piece.path === path); number++) {
      if ((await platform.files.status(path))?.size === file.size) return false;
      path = `${folder}/${number} ${name}`;
    }
    await platform.files.writeBytes(path, new Uint8Array(await file.arrayBuffer()));
    await platform.preferences.setStrings(listKey, [...this.playlist.map((piece) => piece.path), path]);
    return true;
  }

  async removeMusic(index: number): Promise<void> {
    const piece = this.playlist[index];
    if (!piece) return;
    const left = this.playlist.filter((other) => other !== piece && other.path !== piece.path);
    await platform.preferences.setStrings(listKey, left.map(({ path }) => path));
    // The one that plays stays the same where an earlier one goes.
    const place = index < this.index ? this.index - 1 : this.index;
    runInAction(() => (this.index = Math.max(0, Math.min(place, left.length - 1))));
    await platform.files.remove(piece.path);
  }

  /** False where it can't be heard. */
  async play(index = this.index): Promise<boolean> {
    const piece = this.playlist[index];
    if (!piece) return false;
    this.index = index;
    // Also where this one can't be read: the last would go on, and nothing on the screen could stop it.
    this.release();
    return this.hear(async (isWanted) => {
      const bytes = await platform.files.readBytes(piece.path);
      if (!isWanted()) return;
      this.player = new Audio(URL.createObjectURL(new Blob([bytes as BlobPart])));
      this.player.volume = setting('bgm_volume');
      this.player.onended = () => void this.next();
      this.loaded = piece.path;
      await this.player.play();
    });
  }

  async playOrResume(): Promise<boolean> {
    if (!this.player || this.player.ended || this.loaded !== this.playlist[this.index]?.path) return this.play();
    const { player } = this;
    return this.hear(() => player.play());
  }

  pause(): void {
    this.turn += 1;
    this.player?.pause();
    this.isPlaying = false;
  }

  async setVolume(volume: number): Promise<void> {
    const kept = Math.min(1, Math.max(0, volume));
    if (this.player) this.player.volume = kept;
    await saveSettings({ bgm_volume: kept });
  }

  dispose(): void {
    this.turn += 1;
    this.release();
  }

  private async hear(begin: (isWanted: () => boolean) => Promise<void>): Promise<boolean> {
    const turn = ++this.turn;
    const isWanted = (): boolean => turn === this.turn;
    try {
      await begin(isWanted);
      if (isWanted()) runInAction(() => (this.isPlaying = true));
    } catch (error) {
      if (!isWanted()) return true;
      debugLog(`❌ [BGM] 播放失败: ${String(error)}`);
      this.release();
      runInAction(() => (this.isPlaying = false));
      return false;
    }
    return true;
  }

  private async next(): Promise<void> {
    const isLast = this.index + 1 >= this.playlist.length;
    this.index = isLast ? 0 : this.index + 1;
    if (isLast && !(setting('bgm_looping') && this.playlist.length)) this.isPlaying = false;
    else await this.play();
  }

  private release(): void {
    if (!this.player) return;
    this.player.pause();
    URL.revokeObjectURL(this.player.src);
    this.player = null;
  }
}
