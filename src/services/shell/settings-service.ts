/*
 * Gives the tills typed, readable names for the stored settings of the device. The getters keep no
 * copy: each asks `setting` again, so what a save has changed shows at the next read. Writing goes
 * through `saveSettings`, or straight to the preferences where the key is known only at run time.
 * `initialize` belongs to the start, before a port is used, since it may replace stored port
 * names.
 */
import { platform } from '../../platform';
import { saveSettings, setting, type SettingValue } from './stored-settings';

/**
 * Taken from the stored setting itself, so a mode added or removed there reaches this type without
 * a change here.
 */
export type OperationMode = SettingValue<'operation_mode'>;
export type KeyboardSkin = SettingValue<'keyboard_skin'>;

/**
 * The choices that `saveAiScaleSettings` stores together; all five are required, so a caller that
 * changes one must hand over the others as they are.
 */
export interface AiScaleSettings {
  roundingMode: SettingValue<'ai_scale_rounding_mode'>;
  tailMode: SettingValue<'ai_scale_tail_mode'>;
  allowTempPrice: boolean;
  allowPermanentPrice: boolean;
  allowModifyTotal: boolean;
}

/** By their preferences; the last is how older programs name the pole display's. */
const usualPorts = { comm_scale_port: '/dev/ttyS9', ai_comm_port: '/dev/ttyS9', led_display_port: '/dev/ttyS3', customer_display_port: '/dev/ttyS3' };

/** The settings of this device that the tills read all the time: what is stored, under the names of their meaning. */
export class SettingsService {
  get operationMode(): OperationMode {
    return setting('operation_mode');
  }

  get showProductImages(): SettingValue<'show_product_images'> {
    return setting('show_product_images');
  }

  get productGridColumns(): SettingValue<'product_grid_columns'> {
    return setting('product_grid_columns');
  }

  get productGridRows(): SettingValue<'product_grid_rows'> {
    return setting('product_grid_rows');
  }

  get productCardFontSize(): SettingValue<'product_card_font_size'> {
    return setting('product_card_font_size');
  }

  get cartFontSize(): SettingValue<'cart_font_size'> {
    return setting('cart_font_size');
  }

  get keyboardSkin(): KeyboardSkin {
    return setting('keyboard_skin');
  }

  get cartOnLeft(): SettingValue<'cartOnLeft'> {
    return setting('cartOnLeft');
  }

  get isScaleMode(): SettingValue<'isScaleMode'> {
    return setting('isScaleMode');
  }

  get unitJinDisplayEnabled(): SettingValue<'unit_jin_display_enabled'> {
    return setting('unit_jin_display_enabled');
  }

  /** Whoever shows a weight at the tills shows it in this unit. */
  get showsJin(): boolean {
    // Either switch is enough. `saveBool` keeps them from both being on, but this holds even if
    // the preferences were filled some other way.
    return this.unitJinDisplayEnabled || this.aiScaleUnitJin;
  }

  get quickWeighMode(): SettingValue<'quick_weigh_mode'> {
    return setting('quick_weigh_mode');
  }

  get commScalePort(): SettingValue<'comm_scale_port'> {
    return setting('comm_scale_port');
  }

  get ledDisplayEnabled(): SettingValue<'led_display_enabled'> {
    return setting('led_display_enabled');
  }

  get ledDisplayPort(): SettingValue<'led_display_port'> {
    return setting('led_display_port');
  }

  get ledDisplayBaudRate(): SettingValue<'led_display_baud_rate'> {
    return setting('led_display_baud_rate');
  }

  get ledDisplayProtocol(): SettingValue<'led_display_protocol'> {
    return setting('led_display_protocol');
  }

  get aiCommPort(): SettingValue<'ai_comm_port'> {
    return setting('ai_comm_port');
  }

  get aiScaleUnitJin(): SettingValue<'ai_scale_unit_jin'> {
    return setting('ai_scale_unit_jin');
  }

  get aiScaleRoundingMode(): SettingValue<'ai_scale_rounding_mode'> {
    return setting('ai_scale_rounding_mode');
  }

  get aiScaleTailMode(): SettingValue<'ai_scale_tail_mode'> {
    return setting('ai_scale_tail_mode');
  }

  get aiScaleAllowTempPrice(): SettingValue<'ai_scale_allow_temp_price'> {
    return setting('ai_scale_allow_temp_price');
  }

  get aiScaleAllowPermanentPrice(): SettingValue<'ai_scale_allow_permanent_price'> {
    return setting('ai_scale_allow_permanent_price');
  }

  get aiScaleAllowModifyTotal(): SettingValue<'ai_scale_allow_modify_total'> {
    return setting('ai_scale_allow_modify_total');
  }

  get isKeyboardLightSkin(): boolean {
    return this.keyboardSkin === 'light';
  }

  /** Ports named as on Windows ("COM3") lead nowhere on another system: where they came with the settings, its usual ones take their place for good. */
  async initialize(): Promise<void> {
    const { preferences } = platform;
    // A port that was never stored reads as an empty text and does not match, so nothing is
    // written for it.
    const isOfWindows = (key: string): boolean => /^com/i.test(preferences.getString(key) ?? '');
    const foreign = Object.entries(usualPorts).filter(([key]) => isOfWindows(key));
    // The device is asked for its system only when a Windows name was found. On Windows itself,
    // such as `Windows_NT`, those names are right and stay.
    if (foreign.length === 0 || /^windows/i.test((await platform.device.information()).system)) return;
    // With `com2` for the scale and `COM3` for the pole display, this gives `/dev/ttyS9` and
    // `/dev/ttyS3`; a port such as `/dev/ttyUSB0` was filtered out before and keeps its value.
    const changes = foreign.map(([key, port]) => [key, { type: 'string', value: port }] as const);
    await preferences.set(Object.fromEntries(changes));
  }

  setOperationMode(mode: OperationMode): Promise<void> {
    // Choosing the mode that already holds writes nothing.
    return mode === this.operationMode ? Promise.resolve() : saveSettings({ operation_mode: mode });
  }

  enableTouchMode(): Promise<void> {
    return this.setOperationMode('touch');
  }

  enableKeyboardMode(): Promise<void> {
    return this.setOperationMode('keyboard');
  }

  /** Stores a switch under any key. The till and the pre-pack scale never both work in jin: one ends the other. */
  saveBool(key: string, value: boolean): Promise<void> {
    // Names the opposite switch for the two jin keys and is undefined for every other key, which
    // is then stored alone.
    const other = { unit_jin_display_enabled: 'ai_scale_unit_jin', ai_scale_unit_jin: 'unit_jin_display_enabled' }[key];
    const switched = { type: 'bool', value } as const;
    // The other switch is cleared only when this one goes on. With the till in jin, switching the
    // scale on stores till false and scale true; switching the scale off later leaves the till at
    // false. Both values go in one call, so that no caller has to clear the other first.
    return platform.preferences.set(other && value ? { [other]: { type: 'bool', value: false }, [key]: switched } : { [key]: switched });
  }

  /**
   * Translates the names of the form into the stored keys and hands over all five in one save.
   */
  saveAiScaleSettings({ roundingMode, tailMode, allowTempPrice, allowPermanentPrice, allowModifyTotal }: AiScaleSettings): Promise<void> {
    return saveSettings({
      ai_scale_rounding_mode: roundingMode,
      ai_scale_tail_mode: tailMode,
      ai_scale_allow_temp_price: allowTempPrice,
      ai_scale_allow_permanent_price: allowPermanentPrice,
      ai_scale_allow_modify_total: allowModifyTotal,
    });
  }
}
