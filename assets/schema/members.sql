-- Members, their levels and their money.

CREATE TABLE IF NOT EXISTS members (
  id INTEGER PRIMARY KEY AUTOINCREMENT, -- numbered by the server
  merchant_id INTEGER,
  member_no TEXT DEFAULT '',
  member_name TEXT DEFAULT '',
  phone TEXT DEFAULT NULL,
  gender TEXT DEFAULT 'unknown',
  birthday TEXT DEFAULT NULL,
  id_card TEXT DEFAULT NULL,
  avatar TEXT DEFAULT NULL,
  member_level TEXT DEFAULT 'ordinary',
  level_id INTEGER DEFAULT NULL, -- refers to member_levels
  total_points REAL DEFAULT 0,
  available_points REAL DEFAULT 0,
  principal_balance REAL DEFAULT 0.00,
  gift_balance REAL DEFAULT 0.00,
  total_balance REAL DEFAULT 0.00,
  total_amount REAL DEFAULT 0.00,
  total_times INTEGER DEFAULT 0,
  last_consume_at TEXT DEFAULT NULL,
  source TEXT DEFAULT 'pos',
  status INTEGER DEFAULT 1,
  created_at TEXT DEFAULT (datetime('now', 'localtime')),
  updated_at TEXT DEFAULT (datetime('now', 'localtime')),
  debt REAL DEFAULT 0.00,
  credit_limit REAL DEFAULT 0.00,
  points REAL DEFAULT 0.00,
  pay_password TEXT DEFAULT NULL,
  pay_password_enabled INTEGER DEFAULT 0,
  email TEXT DEFAULT NULL,
  remarks TEXT DEFAULT NULL,
  card_expiry_date TEXT DEFAULT NULL,
  address TEXT DEFAULT NULL,
  wechat_openid TEXT DEFAULT NULL,
  alipay_userid TEXT DEFAULT NULL,
  wechat_unionid TEXT DEFAULT NULL,
  service_openid TEXT DEFAULT NULL,
  tags TEXT DEFAULT NULL
);
CREATE INDEX IF NOT EXISTS idx_members_member_no ON members(member_no);
CREATE INDEX IF NOT EXISTS idx_members_phone ON members(phone);
CREATE INDEX IF NOT EXISTS idx_members_listed ON members(status, created_at);

CREATE TABLE IF NOT EXISTS member_levels (
  id INTEGER PRIMARY KEY AUTOINCREMENT, -- numbered by the server
  merchant_id INTEGER NOT NULL,
  level_name TEXT NOT NULL,
  level_code TEXT NOT NULL,
  min_points INTEGER NOT NULL DEFAULT 0,
  min_amount REAL NOT NULL DEFAULT 0.00,
  min_balance REAL NOT NULL DEFAULT 0.00,
  discount_rate REAL NOT NULL DEFAULT 100.00,
  points_ratio REAL NOT NULL DEFAULT 1.00,
  enable_member_price INTEGER DEFAULT 1,
  principal_cashback_enabled INTEGER DEFAULT 0,
  principal_cashback_type TEXT DEFAULT 'percentage',
  principal_cashback_value REAL DEFAULT 0.00,
  gift_cashback_enabled INTEGER DEFAULT 0,
  gift_cashback_type TEXT DEFAULT 'percentage',
  gift_cashback_value REAL DEFAULT 0.00,
  consumption_ratio_enabled INTEGER DEFAULT 0,
  consumption_limit_enabled INTEGER NOT NULL DEFAULT 0,
  limit_period TEXT NOT NULL DEFAULT 'daily',
  daily_free_times INTEGER NOT NULL DEFAULT 0,
  single_limit_amount REAL NOT NULL DEFAULT 0.00,
  exceed_payment_type TEXT NOT NULL DEFAULT 'cash',
  principal_consumption_type TEXT DEFAULT 'percentage',
  principal_consumption_value REAL DEFAULT 80.00,
  gift_consumption_type TEXT DEFAULT 'percentage',
  gift_consumption_value REAL DEFAULT 20.00,
  balance_consume_order TEXT DEFAULT 'principal_first',
  reserve_balance_enabled INTEGER DEFAULT 0,
  min_reserve_balance REAL DEFAULT 0.00,
  reserve_balance_action TEXT DEFAULT 'no_discount',
  is_default INTEGER DEFAULT 0,
  level_icon TEXT DEFAULT NULL,
  level_color TEXT DEFAULT NULL,
  privileges TEXT DEFAULT NULL,
  sort_order INTEGER NOT NULL DEFAULT 0,
  status INTEGER NOT NULL DEFAULT 1,
  created_at TEXT NOT NULL DEFAULT (datetime('now', 'localtime')),
  updated_at TEXT NOT NULL DEFAULT (datetime('now', 'localtime'))
);
CREATE INDEX IF NOT EXISTS idx_is_default ON member_levels(is_default, status);

CREATE TABLE IF NOT EXISTS member_faces (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  merchant_id INTEGER NOT NULL,
  member_id INTEGER NOT NULL, -- refers to members
  member_no TEXT,
  face_feature TEXT,
  face_feature_baidu TEXT,
  face_image TEXT,
  feature_version TEXT DEFAULT 'v1',
  quality_score REAL DEFAULT 0,
  status INTEGER DEFAULT 1,
  is_local INTEGER DEFAULT 0,
  is_synced INTEGER DEFAULT 0,
  cloud_id INTEGER,
  created_at INTEGER DEFAULT (strftime('%s','now')),
  updated_at INTEGER DEFAULT (strftime('%s','now')),
  UNIQUE(merchant_id, member_id)
);

CREATE TABLE IF NOT EXISTS member_points_records (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  merchant_id INTEGER,
  member_id INTEGER NOT NULL, -- refers to members
  points_change REAL NOT NULL,
  points_before REAL DEFAULT 0,
  points_after REAL DEFAULT 0,
  change_type TEXT NOT NULL,
  source_type TEXT,
  source_id INTEGER DEFAULT NULL,
  description TEXT DEFAULT NULL,
  expire_at TEXT DEFAULT NULL,
  operator_id INTEGER DEFAULT NULL,
  created_at TEXT
);
CREATE INDEX IF NOT EXISTS idx_member_points_records_member ON member_points_records(member_id);

CREATE TABLE IF NOT EXISTS member_points_log (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  merchant_id INTEGER,
  member_id INTEGER NOT NULL, -- refers to members
  points_change REAL NOT NULL,
  points_before REAL DEFAULT 0,
  points_after REAL DEFAULT 0,
  change_type TEXT NOT NULL,
  related_order_no TEXT,
  remark TEXT,
  created_at TEXT DEFAULT (datetime('now', 'localtime'))
);

CREATE TABLE IF NOT EXISTS member_points_settings (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  merchant_id INTEGER,
  earn_enabled INTEGER DEFAULT 1,
  earn_amount REAL DEFAULT 1.00,
  earn_points REAL DEFAULT 1,
  redeem_enabled INTEGER DEFAULT 0,
  redeem_ratio REAL DEFAULT 0.01,
  redeem_min_points INTEGER DEFAULT 0,
  redeem_max_percent REAL DEFAULT 50,
  points_expire_days INTEGER DEFAULT NULL,
  signup_enabled INTEGER DEFAULT 0,
  signup_points INTEGER DEFAULT 100,
  birthday_enabled INTEGER DEFAULT 0,
  birthday_points INTEGER DEFAULT 50,
  checkin_enabled INTEGER DEFAULT 0,
  checkin_points INTEGER DEFAULT 10,
  created_at TEXT DEFAULT (datetime('now', 'localtime')),
  updated_at TEXT DEFAULT (datetime('now', 'localtime'))
);

CREATE TABLE IF NOT EXISTS member_points_config (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  merchant_id INTEGER NOT NULL,
  consumption_amount REAL DEFAULT 1.00,
  points_reward INTEGER DEFAULT 1,
  consumption_points_rate REAL DEFAULT 1.0000,
  points_value_rate REAL DEFAULT 0.0100,
  min_points_use INTEGER DEFAULT 100,
  max_points_use_percent REAL DEFAULT 100.00,
  points_expire_days INTEGER DEFAULT 0,
  birthday_bonus_points INTEGER DEFAULT 0,
  register_bonus_points INTEGER DEFAULT 0,
  sign_bonus_points INTEGER DEFAULT 0,
  share_bonus_points INTEGER DEFAULT 0,
  comment_bonus_points INTEGER DEFAULT 0,
  status TEXT DEFAULT 'active',
  created_at TEXT DEFAULT (datetime('now', 'localtime')),
  updated_at TEXT DEFAULT (datetime('now', 'localtime'))
);

CREATE TABLE IF NOT EXISTS member_settings (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  merchant_id INTEGER,
  setting_key TEXT DEFAULT NULL,
  setting_value TEXT DEFAULT NULL,
  created_at TEXT DEFAULT (datetime('now', 'localtime')),
  updated_at TEXT DEFAULT (datetime('now', 'localtime'))
);

CREATE TABLE IF NOT EXISTS balance_details (
  id INTEGER PRIMARY KEY AUTOINCREMENT, -- numbered by the server
  merchant_id INTEGER NOT NULL,
  member_id INTEGER NOT NULL, -- refers to members
  member_no VARCHAR(50) DEFAULT NULL,
  member_phone VARCHAR(20) DEFAULT NULL,
  change_type TEXT NOT NULL,
  amount_type TEXT NOT NULL,
  amount_change REAL NOT NULL,
  balance_before REAL NOT NULL,
  balance_after REAL NOT NULL,
  source_type TEXT NOT NULL,
  source_id INTEGER DEFAULT NULL,
  source_no TEXT DEFAULT NULL,
  description TEXT DEFAULT NULL,
  operator_id INTEGER DEFAULT NULL,
  created_at TEXT NOT NULL DEFAULT (datetime('now', 'localtime'))
);
CREATE INDEX IF NOT EXISTS idx_balance_details_member ON balance_details(member_id);
CREATE INDEX IF NOT EXISTS idx_balance_details_member_no ON balance_details(member_no);
CREATE INDEX IF NOT EXISTS idx_balance_details_member_phone ON balance_details(member_phone);

-- What this till has moved on members' accounts, each written before its request leaves: "sent" until its fate is certain, then "done" or "undone".
-- lies here alone as payments while state = 'owed' OR state = 'unwanted' AND sent_at > (unixepoch() - 86400) * 1000
CREATE TABLE IF NOT EXISTS member_moves (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  move_no TEXT NOT NULL,
  kind TEXT NOT NULL,
  card_no TEXT NOT NULL,
  figure TEXT NOT NULL,
  move TEXT NOT NULL,
  figures_before TEXT NOT NULL,
  state TEXT NOT NULL,
  sent_at INTEGER NOT NULL,
  done_at INTEGER DEFAULT NULL,
  shift_id INTEGER DEFAULT NULL
);
CREATE UNIQUE INDEX IF NOT EXISTS idx_member_moves_no ON member_moves(move_no, kind);
CREATE INDEX IF NOT EXISTS idx_member_moves_kind ON member_moves(kind);
-- Finds the few that are undecided, also those of one card.
CREATE INDEX IF NOT EXISTS idx_member_moves_state ON member_moves(state, card_no);

CREATE TABLE IF NOT EXISTS member_transactions (
  id INTEGER PRIMARY KEY AUTOINCREMENT, -- numbered by the server
  merchant_id INTEGER NOT NULL,
  member_id INTEGER NOT NULL, -- refers to members
  type TEXT NOT NULL,
  amount REAL NOT NULL,
  balance_before REAL DEFAULT 0,
  balance_after REAL DEFAULT 0,
  payment_method TEXT DEFAULT NULL,
  order_no TEXT DEFAULT NULL,
  remark TEXT DEFAULT NULL,
  operator_id INTEGER DEFAULT NULL,
  operator_name TEXT DEFAULT NULL,
  created_at TEXT DEFAULT (datetime('now', 'localtime'))
);
CREATE INDEX IF NOT EXISTS idx_member_transactions_member ON member_transactions(member_id, order_no);
CREATE INDEX IF NOT EXISTS idx_member_transactions_merchant ON member_transactions(merchant_id);

CREATE TABLE IF NOT EXISTS member_recharge_config (
  id INTEGER PRIMARY KEY AUTOINCREMENT, -- numbered by the server
  merchant_id INTEGER NOT NULL,
  name TEXT NOT NULL,
  recharge_amount REAL NOT NULL,
  bonus_amount REAL DEFAULT 0.00,
  bonus_points INTEGER DEFAULT 0,
  description TEXT,
  sort_order INTEGER DEFAULT 0,
  status TEXT DEFAULT 'active',
  created_at TEXT DEFAULT (datetime('now', 'localtime')),
  updated_at TEXT DEFAULT (datetime('now', 'localtime'))
);
CREATE INDEX IF NOT EXISTS idx_member_recharge_config_merchant ON member_recharge_config(merchant_id);

CREATE TABLE IF NOT EXISTS member_recharge_records (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  merchant_id INTEGER NOT NULL,
  member_id INTEGER NOT NULL, -- refers to members
  recharge_no TEXT NOT NULL,
  recharge_amount REAL NOT NULL,
  bonus_amount REAL DEFAULT 0.00,
  gift_amount REAL DEFAULT 0.00,
  total_amount REAL DEFAULT 0.00,
  recharge_config_id INTEGER DEFAULT NULL, -- refers to member_recharge_config
  payment_method TEXT NOT NULL,
  payment_status TEXT DEFAULT 'pending',
  operator_id INTEGER DEFAULT NULL,
  operator_name TEXT DEFAULT NULL,
  remark TEXT DEFAULT NULL,
  created_at INTEGER NOT NULL DEFAULT (strftime('%s','now')),
  updated_at INTEGER NOT NULL DEFAULT (strftime('%s','now')),
  source TEXT DEFAULT 'pos',
  payment_no TEXT DEFAULT NULL,
  shift_id INTEGER DEFAULT NULL
);
CREATE INDEX IF NOT EXISTS idx_member_recharge_records_no ON member_recharge_records(recharge_no);
CREATE INDEX IF NOT EXISTS idx_member_recharge_records_member ON member_recharge_records(member_id);

CREATE TABLE IF NOT EXISTS member_recharge_gift_products (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  merchant_id INTEGER NOT NULL,
  recharge_config_id INTEGER NOT NULL, -- refers to member_recharge_config
  product_id INTEGER NOT NULL, -- refers to products
  product_name TEXT NOT NULL,
  quantity INTEGER NOT NULL DEFAULT 1,
  limit_type TEXT DEFAULT 'none',
  limit_quantity INTEGER DEFAULT 0,
  valid_days INTEGER DEFAULT 0,
  status TEXT DEFAULT 'active',
  created_at TEXT DEFAULT (datetime('now', 'localtime')),
  updated_at TEXT DEFAULT (datetime('now', 'localtime')),
  barcode TEXT DEFAULT ''
);
CREATE INDEX IF NOT EXISTS idx_recharge_gift_products_config ON member_recharge_gift_products(recharge_config_id);
CREATE INDEX IF NOT EXISTS idx_recharge_gift_products_merchant ON member_recharge_gift_products(merchant_id);

-- A claim names its recharge and its gift only where they are known.
CREATE TABLE IF NOT EXISTS member_gift_claim_records (
  id INTEGER PRIMARY KEY AUTOINCREMENT, -- numbered by the server
  merchant_id INTEGER NOT NULL,
  member_id INTEGER NOT NULL, -- refers to members
  recharge_record_id INTEGER,
  gift_product_id INTEGER,
  product_id INTEGER NOT NULL, -- refers to products
  product_name TEXT NOT NULL,
  quantity INTEGER NOT NULL DEFAULT 1,
  claimed_quantity INTEGER NOT NULL DEFAULT 0,
  remaining_quantity INTEGER NOT NULL DEFAULT 0,
  expire_date TEXT,
  status TEXT DEFAULT 'available',
  created_at TEXT DEFAULT (datetime('now', 'localtime')),
  updated_at TEXT DEFAULT (datetime('now', 'localtime')),
  claim_no TEXT DEFAULT NULL,
  operator_id INTEGER DEFAULT NULL,
  operator_name TEXT DEFAULT NULL,
  barcode TEXT DEFAULT ''
);
CREATE INDEX IF NOT EXISTS idx_gift_claim_member ON member_gift_claim_records(member_id);
CREATE INDEX IF NOT EXISTS idx_gift_claim_recharge ON member_gift_claim_records(recharge_record_id);
CREATE INDEX IF NOT EXISTS idx_gift_claim_merchant ON member_gift_claim_records(merchant_id);
CREATE INDEX IF NOT EXISTS idx_gift_claim_barcode ON member_gift_claim_records(barcode);

CREATE TABLE IF NOT EXISTS member_times_card_config (
  id INTEGER PRIMARY KEY AUTOINCREMENT, -- numbered by the server
  merchant_id TEXT NOT NULL,
  card_name TEXT NOT NULL,
  card_code TEXT DEFAULT NULL,
  total_times INTEGER NOT NULL DEFAULT 0,
  single_value REAL NOT NULL DEFAULT 0.00,
  total_value REAL NOT NULL DEFAULT 0.00,
  sale_price REAL NOT NULL DEFAULT 0.00,
  discount_rate REAL DEFAULT NULL,
  card_type TEXT NOT NULL DEFAULT 'times_card',
  service_items TEXT,
  applicable_products TEXT DEFAULT NULL, -- refers to products
  validity_days INTEGER DEFAULT NULL,
  validity_period INTEGER DEFAULT NULL,
  auto_clear_on_expire INTEGER NOT NULL DEFAULT 1,
  validity_type TEXT NOT NULL DEFAULT 'from_purchase',
  daily_use_limit INTEGER DEFAULT 0,
  transfer_allowed INTEGER NOT NULL DEFAULT 0,
  refund_allowed INTEGER NOT NULL DEFAULT 0,
  partial_refund_rate REAL DEFAULT 100.00,
  bonus_times INTEGER NOT NULL DEFAULT 0,
  bonus_points INTEGER NOT NULL DEFAULT 0,
  member_level_limit TEXT DEFAULT NULL,
  member_level_discount TEXT,
  stock_enabled INTEGER NOT NULL DEFAULT 0,
  total_stock INTEGER DEFAULT NULL,
  sold_count INTEGER NOT NULL DEFAULT 0,
  remaining_stock INTEGER DEFAULT NULL,
  card_description TEXT,
  card_image TEXT DEFAULT NULL,
  sort_order INTEGER NOT NULL DEFAULT 0,
  status INTEGER NOT NULL DEFAULT 1,
  created_at TEXT NOT NULL DEFAULT (datetime('now', 'localtime')),
  updated_at TEXT DEFAULT (datetime('now', 'localtime'))
);

-- Two generations of the server name these columns apart: what one of them leaves out stays null, so that the other name is read.
CREATE TABLE IF NOT EXISTS member_times_cards (
  id INTEGER PRIMARY KEY AUTOINCREMENT, -- numbered by the server
  merchant_id INTEGER NOT NULL,
  member_id INTEGER NOT NULL, -- refers to members
  times_card_id INTEGER DEFAULT NULL, -- refers to member_times_card_config
  card_no TEXT DEFAULT NULL,
  remaining_times INTEGER NOT NULL DEFAULT 0,
  purchase_date TEXT DEFAULT (datetime('now', 'localtime')),
  expire_date TEXT DEFAULT NULL,
  last_used_date TEXT DEFAULT NULL,
  daily_used_count INTEGER DEFAULT 0,
  last_daily_reset TEXT DEFAULT NULL,
  status TEXT DEFAULT 'active',
  created_at TEXT DEFAULT (datetime('now', 'localtime')),
  updated_at TEXT DEFAULT (datetime('now', 'localtime')),
  card_config_id INTEGER DEFAULT NULL, -- refers to member_times_card_config
  card_name TEXT DEFAULT NULL,
  card_code TEXT DEFAULT NULL,
  total_times INTEGER DEFAULT NULL,
  used_times INTEGER DEFAULT 0,
  first_use_date TEXT DEFAULT NULL,
  expiry_date TEXT DEFAULT NULL,
  validity_type TEXT DEFAULT 'from_purchase',
  validity_days INTEGER DEFAULT NULL,
  daily_use_limit INTEGER DEFAULT 0,
  today_used INTEGER DEFAULT NULL,
  applicable_products TEXT DEFAULT NULL -- refers to products
);
CREATE INDEX IF NOT EXISTS idx_member_times_cards_member ON member_times_cards(member_id);

CREATE TABLE IF NOT EXISTS times_card_consumption (
  id INTEGER PRIMARY KEY AUTOINCREMENT, -- numbered by the server
  merchant_id INTEGER NOT NULL,
  member_id INTEGER NOT NULL, -- refers to members
  member_times_card_id INTEGER NOT NULL, -- refers to member_times_cards
  card_id INTEGER DEFAULT NULL, -- refers to member_times_cards
  product_id INTEGER DEFAULT 0, -- refers to products
  product_name TEXT DEFAULT NULL,
  consumption_date TEXT DEFAULT (datetime('now', 'localtime')),
  consumption_time TEXT DEFAULT NULL,
  times_used INTEGER DEFAULT 1,
  order_id INTEGER DEFAULT NULL, -- refers to orders
  order_no TEXT DEFAULT NULL,
  notes TEXT DEFAULT NULL,
  remark TEXT DEFAULT NULL,
  created_at TEXT DEFAULT (datetime('now', 'localtime'))
);
CREATE INDEX IF NOT EXISTS idx_times_card_consumption_member ON times_card_consumption(member_id);
