import { platform } from '../../platform';
import { debugLog } from '../../utils/debug-logger';
import { setting } from '../shell/stored-settings';

/** Short sounds that tell a cashier without a look at the screen. One that cannot be played harms nobody. */
export class SoundService {
  private readonly players = new Map<string, Promise<HTMLAudioElement>>();

  readonly playAddToCart = (): Promise<void> => this.play('zhengque.wav', '购物车');

  readonly playProductNotFound = (): Promise<void> => this.play('cuowu.wav', '错误');

  dispose(): void {
    for (const player of this.players.values()) void player.then(({ src }) => URL.revokeObjectURL(src)).catch(() => undefined);
    this.players.clear();
  }

  /** From its beginning, also while it is still heard; the other sound goes on. */
  private async play(file: string, name: string): Promise<void> {
    if (!setting('sound_enabled')) return;
    try {
      const player = this.players.get(file) ?? load(file);
      this.players.set(file, player);
      const audio = await player;
      audio.volume = Math.min(1, Math.max(0, setting('sound_volume')));
      audio.currentTime = 0;
      await audio.play();
    } catch (error) {
      this.players.delete(file);
      debugLog(`⚠️ 播放${name}音效失败: ${String(error)}`);
    }
  }
}

async function load(file: string): Promise<HTMLAudioElement> {
  const bytes = await platform.assets.bytes(`sounds/${file}`);
  return new Audio(URL.createObjectURL(new Blob([bytes as BlobPart], { type: 'audio/wav' })));
}
