import { makeAutoObservable } from 'mobx';
import { shared } from '../../utils/registry';
import { SettingsService } from '../shell/settings-service';
import { setting } from '../shell/stored-settings';
import { CommScaleService } from './comm-scale-service';
import { QihuaScaleService } from './qihua-scale-service';
import { UanScaleService } from './uan-scale-service';

interface Scale {
  weight: number;
  errorMessage: string | null;
  isConnected: boolean;
  close: () => Promise<void>;
  sendZero: () => Promise<boolean>;
  sendTare: () => Promise<boolean>;
}

/** The protocols that are a maker's own. All others are frames on a line. */
const kinds: Readonly<Record<string, 'uan' | 'qihua' | 'longfei'>> = { '有安(DLL)': 'uan', '七华(DLL)': 'qihua', '龙飞(DLL)': 'longfei' };

/** Its maker's library exists for another system only. */
const longfei: Scale = { weight: 0, errorMessage: 'DLL文件未找到: lf_pos_dll.dll', isConnected: false, close: async () => undefined, sendZero: async () => false, sendTare: async () => false };

/** The scale that the tills sell by, of whichever make. */
export class TillScale {
  private kind: 'line' | 'uan' | 'qihua' | 'longfei' = 'line';
  private isEnabled = false;

  constructor() {
    makeAutoObservable(this, {}, { autoBind: true });
  }

  /** Kilograms, with the tare taken off; 0 while there is no scale. */
  get weight(): number {
    return this.isEnabled ? this.scale.weight : 0;
  }

  get isConnected(): boolean {
    return this.isEnabled && this.scale.isConnected;
  }

  /** For the weight display. */
  get fault(): string | null {
    const { errorMessage } = this.scale;
    return this.isEnabled && errorMessage ? `通讯秤连接失败: ${errorMessage}` : null;
  }

  /** Opens the scale that the settings name, and ends another that was open. */
  async connect(): Promise<void> {
    const port = shared(SettingsService).aiCommPort;
    const baudRate = Number.parseInt(setting('ai_comm_baud_rate'), 10) || 9600;
    const protocol = setting('ai_comm_protocol');
    const former = this.scale;
    this.isEnabled = setting('ai_comm_scale_enabled');
    this.kind = kinds[protocol] ?? 'line';
    if (former !== this.scale || !this.isEnabled) await former.close();
    if (!this.isEnabled) return;
    if (this.kind === 'uan') await shared(UanScaleService).open(port);
    else if (this.kind === 'qihua') await shared(QihuaScaleService).open(baudRate, port);
    else if (this.kind === 'line' && !shared(CommScaleService, 'ai').isOpenWithSameParams(baudRate, port, protocol)) await shared(CommScaleService, 'ai').open(baudRate, port, protocol);
  }

  zero(): Promise<boolean> {
    return this.scale.sendZero();
  }

  tare(): Promise<boolean> {
    return this.scale.sendTare();
  }

  private get scale(): Scale {
    return { line: () => shared(CommScaleService, 'ai'), uan: () => shared(UanScaleService), qihua: () => shared(QihuaScaleService), longfei: () => longfei }[this.kind]();
  }
}
