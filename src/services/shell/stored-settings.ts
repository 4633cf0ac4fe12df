import { platform } from '../../platform';
import type { Preferences, StoredPreference } from '../../platform/preferences';

/** How a value is read, with what is usual where nothing fitting is stored, and how it is written. */
interface Kind<Value> {
  read: (preferences: Preferences, key: string) => Value;
  pack: (value: Value) => StoredPreference;
}

const flag = (usual: boolean): Kind<boolean> => ({ read: (preferences, key) => preferences.getBool(key) ?? usual, pack: (value) => ({ type: 'bool', value }) });
const whole = (usual: number): Kind<number> => ({ read: (preferences, key) => preferences.getInt(key) ?? usual, pack: (value) => ({ type: 'int', value: Math.trunc(value) }) });
const real = (usual: number): Kind<number> => ({ read: (preferences, key) => preferences.getDouble(key) ?? usual, pack: (value) => ({ type: 'double', value }) });
const text = (usual: string): Kind<string> => ({ read: (preferences, key) => preferences.getString(key) ?? usual, pack: (value) => ({ type: 'string', value }) });
const oneOf = <Value extends string>(usual: Value, ...others: readonly Value[]): Kind<Value> => ({
  read: (preferences, key) => others.find((value) => value === preferences.getString(key)) ?? usual,
  pack: (value) => ({ type: 'string', value }),
});

/** Every setting of this device that services and screens obey, each with the one value that it has until somebody chooses. */
const settings = {
  // The tills
  operation_mode: oneOf('touch', 'keyboard'),
  cartOnLeft: flag(true),
  show_product_images: flag(true),
  product_grid_columns: whole(4),
  product_grid_rows: whole(4),
  product_card_font_size: real(16),
  cart_font_size: real(22),
  keyboard_skin: oneOf('dark', 'light'),
  isScaleMode: flag(true),
  quick_weigh_mode: flag(true),
  unit_jin_display_enabled: flag(false),
  sound_enabled: flag(true),
  sound_volume: real(0.5),

  // The voice
  tts_enabled: flag(true),
  tts_speak_normal_product: flag(true),
  tts_speak_weight_product: flag(true),
  tts_speak_payment_amount: flag(true),
  tts_speak_online_order: flag(true),
  tts_speak_show_payment_code: flag(true),
  tts_speak_join_member: flag(false),
  /** Half is the usual speed. */
  tts_speech_rate: real(0.5),
  tts_volume: real(1),
  /** The voice that was heard last. */
  tts_verified_engine: text(''),
  /** 0 tells everything once, 1 repeats one entry, 2 begins anew after a while. */
  promo_loop_mode: whole(2),
  /** In minutes. */
  promo_loop_interval: whole(30),
  promo_use_glm: flag(true),
  promo_items_per_broadcast: whole(5),
  bgm_volume: real(0.3),
  bgm_looping: flag(true),

  // Taking money
  default_scan_pay_enabled: flag(true),
  quick_pay_enabled: flag(true),
  quick_cash_pay_enabled: flag(false),
  scan_as_member_enabled: flag(false),
  group_price_enabled: flag(false),
  group_price_no_balance: flag(false),
  group_price_voice: flag(false),
  group_price_screen: flag(true),
  send_consume_notify_enabled: flag(false),
  change_to_balance_enabled: flag(false),
  long_term_rounding_enabled: flag(false),
  long_term_rounding_mode: oneOf('none', 'fen', 'jiao'),
  long_term_rounding_cash_only: flag(false),
  nfc_enabled: flag(false),
  nfc_sn: text(''),
  default_member_password: text('907518'),

  // Paper
  receipt_print_enabled: flag(true),
  shift_print_on_exit: flag(true),
  auto_print_label: flag(false),
  auto_print_weight_label: flag(true),
  auto_print_normal_label: flag(false),
  online_order_print_enabled: flag(true),

  // Scales and displays
  comm_scale_port: text('/dev/ttyS9'),
  ai_comm_scale_enabled: flag(true),
  ai_comm_port: text('/dev/ttyS9'),
  ai_comm_baud_rate: text('9600'),
  ai_comm_protocol: text('顶尖'),
  comm_scale_mode: oneOf('stable', 'fast'),
  barcode_scale_auto_sync: flag(false),
  /** Whose goods the label scales have. */
  barcode_scale_merchant: text(''),
  led_display_enabled: flag(false),
  led_display_port: text('/dev/ttyS3'),
  led_display_baud_rate: text('2400'),
  led_display_protocol: text('兼容'),
  secondary_screen_enabled: flag(false),
  secondary_screen_carousel_interval: whole(5),
  secondary_screen_template: whole(0),
  secondary_screen_show_member_qrcode: flag(false),
  /** The last two are those of this merchant. */
  secondary_screen_merchant: text(''),
  secondary_screen_member_qrcode_url: text(''),
  secondary_screen_media_list: text('[]'),

  // Cameras
  face_recognition_enabled: flag(false),
  face_camera_index: whole(0),
  ai_recognition_enabled: flag(true),
  ai_camera_index: text(''),

  // What lies on the scale
  ai_recognition_provider: text('local'),
  /** "loop" looks at the same goods again and again; only a terminal's own library does. */
  ai_recognition_mode: oneOf('smart', 'loop'),
  /** Grams from which on goods lie there. */
  ai_trigger_weight: whole(10),
  ai_auto_learn: flag(true),
  ai_multi_object: flag(false),
  ai_auto_add_to_cart: flag(false),
  /** In milliseconds. */
  ai_auto_add_delay: whole(1000),
  ai_dialog_style: oneOf('classic', 'pelnik'),
  /** How many candidates are offered, from 1 to 6. */
  ai_max_results: whole(4),
  /** From 5 to 9.9. */
  ai_similarity_threshold: real(7.5),
  ai_feature_centering_v2: flag(false),
  ai_model_type: oneOf('resnet18', 'efficientnet'),
  /** Whose goods lie in the file that the till began with; each other merchant has one of their own. */
  ai_features_merchant: text(''),
  /** The part of the picture that shows the pan, in the dots of the camera. */
  ai_camera_x: whole(0),
  ai_camera_y: whole(0),
  ai_camera_width: whole(0),
  ai_camera_height: whole(0),

  /** What the tills of a shop share of it. */
  ai_sync_role: oneOf('off', 'host', 'client'),
  ai_sync_auto: flag(true),
  ai_sync_host_ip: text(''),
  ai_sync_last_host: text(''),
  ai_sync_last_version: whole(0),
  ai_sync_last_time: text(''),

  // The pre-pack station
  ai_scale_unit_jin: flag(false),
  ai_scale_rounding_mode: oneOf('none', 'jiao', 'yuan'),
  ai_scale_tail_mode: oneOf('round', 'floor', 'actual'),
  ai_scale_allow_temp_price: flag(true),
  ai_scale_allow_permanent_price: flag(true),
  ai_scale_allow_modify_total: flag(true),
  /** Opens the settings of the station. */
  ai_scale_settings_code: text('4736'),

  // Traced labels
  loss_prevention_enabled: flag(false),
  loss_prevention_device_alias: text(''),
  loss_prevention_timeout_min: whole(30),

  // The machine
  time_sync_enabled: flag(true),
  disk_cleanup_enabled: flag(true),
  disk_cleanup_threshold_mb: whole(1024),
};

export type SettingKey = keyof typeof settings;
export type SettingValue<Key extends SettingKey> = ReturnType<(typeof settings)[Key]['read']>;
type Changes = { readonly [Key in SettingKey]?: SettingValue<Key> };

/** What holds now. Whoever shows or obeys it in an observer, a reaction or a computed value follows its changes. */
export const setting = <Key extends SettingKey>(key: Key): SettingValue<Key> => settings[key].read(platform.preferences, key) as SettingValue<Key>;

/** Takes effect at once, and is stored when this ends: all of it, or nothing. */
export function saveSettings(changes: Changes): Promise<void> {
  const packed = Object.entries(changes).map(([key, value]) => [key, (settings[key as SettingKey] as Kind<typeof value>).pack(value)]);
  return platform.preferences.set(Object.fromEntries(packed));
}
