import { compareStructural, makeAutoObservable, reaction } from 'mobx';
import { S } from '../../l10n/localization-service';
import { debugLog } from '../../utils/debug-logger';
import { pause } from '../../utils/pause';
import { shared } from '../../utils/registry';
import { Turns } from '../../utils/turns';
import { setting } from '../shell/stored-settings';
import { CommScaleService } from './comm-scale-service';
import { QihuaScaleService } from './qihua-scale-service';
import { UanScaleService } from './uan-scale-service';

/** Grams by which two readings of one load may differ: a shop's scale tells them in steps of 5 or 10, and goes to and fro between two. */
export const scaleNoise = 10;
/** The same for a trader's platform scale, whose steps are greater. */
export const widestStep = 50;
/** Grams by which no scale is ever still. */
export const tremor = 2;
/** Milliseconds without a greater change after which nobody lays anything there any more. */
const restAfter = 300;
const patience = 3000;

/** Whether both, in kilograms, can be readings of the same load. */
export const isSameWeight = (one: number, other: number, noise = scaleNoise): boolean => Math.round(Math.abs(one - other) * 1000) <= noise;

interface Scale {
  weight: number;
  errorMessage: string | null;
  isConnected: boolean;
  hasWeight: boolean;
  close: () => Promise<void>;
  sendZero: () => Promise<boolean>;
  sendTare: () => Promise<boolean>;
}

/** The protocols that are a maker's own. All others are frames on a line. */
const kinds: Readonly<Record<string, 'uan' | 'qihua' | 'longfei'>> = { '有安(DLL)': 'uan', '七华(DLL)': 'qihua', '龙飞(DLL)': 'longfei' };

/** Its maker's library exists for another system only. */
const longfei: Scale = { weight: 0, get errorMessage() { return S('scales.no_driver', { file: 'lf_pos_dll.dll' }); }, isConnected: false, hasWeight: false, close: async () => undefined, sendZero: async () => false, sendTare: async () => false };

interface ScaleSettings {
  isEnabled: boolean;
  port: string;
  baudRate: number;
  protocol: string;
}

const chosenScale = (): ScaleSettings => ({
  isEnabled: setting('ai_comm_scale_enabled'),
  port: setting('ai_comm_port'),
  baudRate: Number.parseInt(setting('ai_comm_baud_rate'), 10) || 9600,
  protocol: setting('ai_comm_protocol'),
});

/** The scale that the tills sell by, of whichever make: opened for the first who asks for it, and anew whenever its settings change. */
export class TillScale {
  /** From a change of its settings until the new line stands or is refused: what it told before counts for nothing. */
  isOpening = false;
  private kind: 'line' | 'uan' | 'qihua' | 'longfei' = 'line';
  private isEnabled = false;
  private openings = 0;
  /** Openings come one after another. */
  private readonly turns = new Turns();
  /** The last two readings that differed, and when something moved there. */
  private moved = { weight: 0, before: 0, at: -Infinity };
  /** How often somebody has asked for a weight at rest. */
  private questions = 0;
  private readonly ends: readonly (() => void)[];
  private isEnded = false;

  constructor() {
    makeAutoObservable<this, 'turns' | 'moved' | 'questions' | 'ends' | 'isEnded' | 'openings'>(this, { turns: false, moved: false, questions: false, ends: false, isEnded: false, openings: false }, { autoBind: true });
    this.ends = [reaction(chosenScale, (settings) => this.follow(settings), { equals: compareStructural, fireImmediately: true }), reaction(() => this.weight, this.notice)];
  }

  dispose(): void {
    this.isEnded = true;
    for (const end of this.ends) end();
  }

  /** Kilograms, with the tare taken off; 0 while there is no scale. */
  get weight(): number {
    return this.isEnabled ? this.scale.weight : 0;
  }

  /**
   * The same, once it lies still: a bag that is being set down weighs less. Null where it does not come to rest, undefined
   * where somebody has asked anew meanwhile: a load is what was tapped last.
   */
  async weightAtRest(): Promise<number | null | undefined> {
    const question = ++this.questions;
    const until = performance.now() + patience;
    for (let left; (left = this.moved.at + restAfter - performance.now()) > 0; ) {
      if (performance.now() >= until) return null;
      await pause(left);
      if (question !== this.questions) return undefined;
    }
    return this.weight;
  }

  get isConnected(): boolean {
    return this.isEnabled && this.scale.isConnected;
  }

  /** Whether weights come, and not only the line stands. */
  get hasReading(): boolean {
    return this.isEnabled && this.scale.hasWeight;
  }

  /** For the weight display. */
  get fault(): string | null {
    const { errorMessage } = this.scale;
    return this.isEnabled && errorMessage ? S('scales.failed', { reason: errorMessage }) : null;
  }

  zero(): Promise<boolean> {
    return this.scale.sendZero();
  }

  tare(): Promise<boolean> {
    return this.scale.sendTare();
  }

  /** The same scale on a fresh line. */
  reopen(): void {
    this.follow(chosenScale(), () => this.scale.close());
  }

  private notice(weight: number): void {
    const { weight: last, before, at } = this.moved;
    if (isSameWeight(weight, last, tremor)) return;
    // A bag that is being set down never comes back to the reading before.
    const isToAndFro = isSameWeight(weight, before, tremor) && isSameWeight(weight, last, widestStep);
    this.moved = { weight, before: last, at: isToAndFro ? at : performance.now() };
  }

  private follow(settings: ScaleSettings, before?: () => Promise<void>): void {
    const opening = ++this.openings;
    this.isOpening = true;
    void this.turns
      .take(async () => {
        await before?.();
        await this.open(settings);
      })
      .catch((error: unknown) => debugLog(`❌ 通讯秤切换失败: ${String(error)}`))
      .then(() => this.settle(opening));
  }

  private settle(opening: number): void {
    if (opening === this.openings) this.isOpening = false;
  }

  private async open({ isEnabled, port, baudRate, protocol }: ScaleSettings): Promise<void> {
    if (this.isEnded) return;
    const former = this.scale;
    this.isEnabled = isEnabled;
    this.kind = kinds[protocol] ?? 'line';
    if (former !== this.scale || !isEnabled) await former.close();
    if (!isEnabled) return;
    if (this.kind === 'uan') await shared(UanScaleService).open(port);
    else if (this.kind === 'qihua') await shared(QihuaScaleService).open(baudRate, port);
    else if (this.kind === 'line') await shared(CommScaleService, 'ai').open(baudRate, port, protocol);
  }

  private get scale(): Scale {
    return { line: () => shared(CommScaleService, 'ai'), uan: () => shared(UanScaleService), qihua: () => shared(QihuaScaleService), longfei: () => longfei }[this.kind]();
  }
}
