import { makeAutoObservable } from 'mobx';
import { platform } from '../../platform';
import { debugLog } from '../../utils/debug-logger';

export type OperationMode = 'touch' | 'keyboard';
export type KeyboardSkin = 'dark' | 'light';
export type RoundingMode = 'none' | 'jiao' | 'yuan';
export type TailMode = 'round' | 'floor' | 'actual';

export interface AiScaleSettings {
  roundingMode: RoundingMode;
  tailMode: TailMode;
  allowTempPrice: boolean;
  allowPermanentPrice: boolean;
  allowModifyTotal: boolean;
}

const scaleDevice = '/dev/ttyS9';
const displayDevice = '/dev/ttyS3';

/** The settings of this device that the tills read all the time. */
export class SettingsService {
  operationMode: OperationMode = 'touch';
  showProductImages = true;
  productGridColumns = 4;
  productGridRows = 4;
  productCardFontSize = 16;
  cartFontSize = 22;
  keyboardSkin: KeyboardSkin = 'dark';
  cartOnLeft = true;
  isScaleMode = true;
  unitJinDisplayEnabled = false;
  quickWeighMode = true;
  commScalePort = 'COM2';
  ledDisplayEnabled = false;
  ledDisplayPort = 'COM3';
  ledDisplayBaudRate = '9600';
  ledDisplayProtocol = '兼容';
  aiCommPort = displayDevice;
  aiScaleUnitJin = false;
  aiScaleRoundingMode: RoundingMode = 'none';
  aiScaleTailMode: TailMode = 'round';
  aiScaleAllowTempPrice = true;
  aiScaleAllowPermanentPrice = true;
  aiScaleAllowModifyTotal = true;

  constructor() {
    makeAutoObservable(this, {}, { deep: false });
  }

  get isKeyboardLightSkin(): boolean {
    return this.keyboardSkin === 'light';
  }

  async initialize(): Promise<void> {
    const { preferences } = platform;
    const oneOf = <T extends string>(key: string, ...[first, ...others]: readonly [T, ...T[]]): T => others.find((value) => value === preferences.getString(key)) ?? first;
    this.operationMode = oneOf('operation_mode', 'touch', 'keyboard');
    this.showProductImages = preferences.getBool('show_product_images') ?? true;
    this.productGridColumns = preferences.getInt('product_grid_columns') ?? 4;
    this.productGridRows = preferences.getInt('product_grid_rows') ?? 4;
    this.productCardFontSize = preferences.getDouble('product_card_font_size') ?? 16;
    this.cartFontSize = preferences.getDouble('cart_font_size') ?? 22;
    this.keyboardSkin = oneOf('keyboard_skin', 'dark', 'light');
    this.cartOnLeft = preferences.getBool('cartOnLeft') ?? true;
    this.isScaleMode = preferences.getBool('isScaleMode') ?? true;
    this.unitJinDisplayEnabled = preferences.getBool('unit_jin_display_enabled') ?? false;
    this.quickWeighMode = preferences.getBool('quick_weigh_mode') ?? true;
    this.commScalePort = serialDevice(scaleDevice, 'comm_scale_port');
    this.ledDisplayEnabled = preferences.getBool('led_display_enabled') ?? false;
    this.ledDisplayPort = serialDevice(displayDevice, 'led_display_port', 'customer_display_port');
    this.ledDisplayBaudRate = preferences.getString('led_display_baud_rate') ?? '9600';
    this.ledDisplayProtocol = preferences.getString('led_display_protocol') ?? '兼容';
    this.aiCommPort = serialDevice(scaleDevice, 'ai_comm_port');
    this.aiScaleUnitJin = preferences.getBool('ai_scale_unit_jin') ?? false;
    this.aiScaleRoundingMode = oneOf('ai_scale_rounding_mode', 'none', 'jiao', 'yuan');
    this.aiScaleTailMode = oneOf('ai_scale_tail_mode', 'round', 'floor', 'actual');
    this.aiScaleAllowTempPrice = preferences.getBool('ai_scale_allow_temp_price') ?? true;
    this.aiScaleAllowPermanentPrice = preferences.getBool('ai_scale_allow_permanent_price') ?? true;
    this.aiScaleAllowModifyTotal = preferences.getBool('ai_scale_allow_modify_total') ?? true;
  }

  async setOperationMode(mode: OperationMode): Promise<void> {
    if (mode === this.operationMode) return;
    this.operationMode = mode;
    await platform.preferences.setString('operation_mode', mode);
  }

  enableTouchMode(): Promise<void> {
    return this.setOperationMode('touch');
  }

  enableKeyboardMode(): Promise<void> {
    return this.setOperationMode('keyboard');
  }

  setShowProductImages(show: boolean): Promise<void> {
    this.showProductImages = show;
    return platform.preferences.setBool('show_product_images', show);
  }

  setProductGridColumns(columns: number): Promise<void> {
    this.productGridColumns = columns;
    return platform.preferences.setInt('product_grid_columns', columns);
  }

  setProductGridRows(rows: number): Promise<void> {
    this.productGridRows = rows;
    return platform.preferences.setInt('product_grid_rows', rows);
  }

  setProductCardFontSize(size: number): Promise<void> {
    this.productCardFontSize = size;
    return platform.preferences.setDouble('product_card_font_size', size);
  }

  setCartFontSize(size: number): Promise<void> {
    this.cartFontSize = size;
    return platform.preferences.setDouble('cart_font_size', size);
  }

  setKeyboardSkin(skin: KeyboardSkin): Promise<void> {
    this.keyboardSkin = skin;
    return platform.preferences.setString('keyboard_skin', skin);
  }

  /** Stores a switch under any key. The till and the pre-pack scale never both work in jin: one ends the other. */
  async saveBool(key: string, value: boolean): Promise<void> {
    if (key === 'unit_jin_display_enabled') {
      this.unitJinDisplayEnabled = value;
      if (value) await this.saveBool('ai_scale_unit_jin', false);
    } else if (key === 'ai_scale_unit_jin') {
      this.aiScaleUnitJin = value;
      if (value) await this.saveBool('unit_jin_display_enabled', false);
    }
    await platform.preferences.setBool(key, value);
  }

  async saveAiScaleSettings(settings: AiScaleSettings): Promise<void> {
    this.aiScaleRoundingMode = settings.roundingMode;
    this.aiScaleTailMode = settings.tailMode;
    this.aiScaleAllowTempPrice = settings.allowTempPrice;
    this.aiScaleAllowPermanentPrice = settings.allowPermanentPrice;
    this.aiScaleAllowModifyTotal = settings.allowModifyTotal;
    const { preferences } = platform;
    await preferences.setString('ai_scale_rounding_mode', settings.roundingMode);
    await preferences.setString('ai_scale_tail_mode', settings.tailMode);
    await preferences.setBool('ai_scale_allow_temp_price', settings.allowTempPrice);
    await preferences.setBool('ai_scale_allow_permanent_price', settings.allowPermanentPrice);
    await preferences.setBool('ai_scale_allow_modify_total', settings.allowModifyTotal);
  }
}

/** A port named as on a desktop ("COM3") leads nowhere on a terminal: its own device takes the place. */
function serialDevice(device: string, key: string, ...alsoUnder: string[]): string {
  const stored = platform.preferences.getString(key) ?? device;
  if (!/^com/i.test(stored)) return stored;
  for (const name of [key, ...alsoUnder]) {
    platform.preferences.setString(name, device).catch((error: unknown) => debugLog(`⚠️ 串口设置保存失败: ${String(error)}`));
  }
  return device;
}
