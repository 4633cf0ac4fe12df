/** How much louder than the room a voice is, of 100. */
const aboveRoom = 20;
/** Reports of silence, ten a second, after which a speaker has ended. */
const silence = 15;
/** So many are passed over: the microphone comes up, and the till's own greeting fades. */
const first = 5;

/** Notices in the levels of a recording that somebody spoke and has stopped. Shops are loud: their own noise is the measure. */
export class SpeechEnd {
  private reports = 0;
  private room = 100;
  private hasSpoken = false;
  private quiet = 0;

  /** True once, when the speaker has ended. */
  hear(level: number): boolean {
    if (++this.reports <= first) return false;
    this.room = Math.min(this.room, level);
    const isVoice = level >= this.room + aboveRoom;
    this.hasSpoken ||= isVoice;
    this.quiet = isVoice ? 0 : this.quiet + 1;
    return this.hasSpoken && this.quiet === silence;
  }
}
