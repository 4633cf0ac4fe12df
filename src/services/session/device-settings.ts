/** The settings of the device itself, which outlive the data of the merchant who uses it. */
const deviceSettings = new Set([
  'device_id', 'device_code', 'default_printer_initialized', 'android_printer_lpt_migrated_v1', 'ai_camera', 'ai_camera_index', 'ai_camera_x', 'ai_camera_y', 'ai_camera_width',
  'ai_camera_height', 'ai_camera_resolution_width', 'ai_camera_resolution_height', 'ai_recognition_enabled', 'ai_recognition_mode',
  'ai_recognition_provider', 'ai_model_type', 'ai_features_merchant', 'ai_feature_dimension', 'ai_similarity_threshold', 'ai_max_results', 'ai_trigger_weight',
  'ai_auto_learn', 'ai_auto_add_to_cart', 'ai_auto_add_delay', 'ai_multi_object', 'ai_dialog_style', 'ai_empty_pan_registered',
  'ai_comm_port', 'ai_comm_baud_rate', 'ai_comm_protocol', 'ai_comm_scale_enabled', 'ai_scale_unit_jin', 'isScaleMode',
  'unit_jin_display_enabled', 'quick_weigh_mode', 'barcode_scales', 'electronic_price_tags', 'barcode_scale_auto_sync', 'barcode_scale_merchant', 'nfc_enabled',
  'nfc_sn', 'nfc_abcp_dir', 'face_recognition_enabled', 'face_camera_index', 'baidu_face_app_id', 'baidu_face_api_key',
  'baidu_face_secret_key', 'baidu_face_access_token', 'baidu_face_token_expire', 'baidu_face_key_source', 'baidu_face_config_time',
  'glm_api_key', 'auto_print_receipt', 'auto_print_label', 'auto_print_normal_label', 'auto_print_weight_label', 'receipt_print_enabled',
  'online_order_print_enabled', 'shift_print_on_exit', 'label_print_mode', 'operation_mode', 'last_mode_wholesale', 'last_mode_catering',
  'last_mode_kds', 'last_mode_xiaowancai', 'scale_barcode_parse_mode', 'default_member_password', 'ai_scale_settings_code',
]);

/**
 * Families of keys whose other part varies. The caret belongs to the first branch alone and the
 * dollar to the second: printer_config_port passes by its beginning, pexels_api_base by its end.
 * The underscore after the group is required, so a bare led_display does not match. Without the g
 * flag, test() keeps no position between calls.
 */
const deviceSettingGroups = /^(printer_config|comm_scale|led_display|customer_display|secondary_screen|payment_api_url|loss_prevention|loss_lan|ai_sync)_|_api_base$/;

/**
 * Exact names are looked up first, then the families. A key found in neither, such as
 * remember_password, is removed by clearPreferences even when the settings are kept, so a new
 * setting of the device has to be entered above to survive.
 */
export const isDeviceSetting = (key: string): boolean => deviceSettings.has(key) || deviceSettingGroups.test(key);
