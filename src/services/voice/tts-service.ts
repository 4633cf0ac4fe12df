import { makeAutoObservable } from 'mobx';
import { shared } from '../../utils/registry';
import { setting } from '../shell/stored-settings';
import { findVoices, Speech } from './speech';
import { spokenAmount } from './spoken-amount';
import { TerminalVoices } from './terminal-voices';

const methodWords: Readonly<Record<string, string>> = { cash: '现金支付', wechat: '微信支付', alipay: '支付宝支付', member_card: '会员卡支付' };

/** What the till says aloud: short Chinese texts, as far as the shop wants to hear them. Nobody needs to wait for an answer. */
export class TtsService {
  /** Off once no Chinese voice was found. */
  isAvailable = true;
  /** The voices that the machine has, for whoever looks for the reason of a silence. */
  diagnostics = '';

  constructor() {
    makeAutoObservable(this, {}, { autoBind: true });
  }

  async initialize(): Promise<boolean> {
    const voices = await findVoices();
    this.diagnostics = `中文语音: ${voices.map(({ name }) => name).join(', ') || '无'}`;
    this.isAvailable = voices.length > 0;
    return this.isAvailable;
  }

  /** Answers whether it is heard. */
  async speak(text: string): Promise<boolean> {
    return Boolean(text) && setting('tts_enabled') && shared(Speech).say(text).started;
  }

  stop(): void {
    shared(Speech).stop();
  }

  async playShowPaymentCodeMp3(): Promise<boolean> {
    return setting('tts_speak_show_payment_code') && this.speak('请出示付款码');
  }

  async speakGroupPriceEnjoyed(): Promise<boolean> {
    return setting('group_price_voice') && this.speak('已享受群友价');
  }

  /** One text, so that the change does not cut off what was paid. */
  async speakCheckoutSuccess(method: string, amount: number, change = 0): Promise<boolean> {
    const back = change > 0 ? `，找零 ${spokenAmount(change)}` : '';
    return setting('tts_speak_payment_amount') && this.speak(`付款成功，${methodWords[method] ?? '支付'}${spokenAmount(amount)}${back}`);
  }

  async speakOnlineOrderReceived(amount: number): Promise<boolean> {
    return setting('tts_speak_online_order') && this.speak(`收到线上订单 ${spokenAmount(amount)}`);
  }

  restart(): Promise<boolean> {
    this.stop();
    shared(TerminalVoices).forget();
    return this.initialize();
  }

  async testSpeak(): Promise<boolean> {
    return (await this.restart()) && this.speak('tamsu收银系统，语音测试');
  }

  dispose(): void {
    this.stop();
  }
}
