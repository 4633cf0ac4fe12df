-- Promotions and coupons.

CREATE TABLE IF NOT EXISTS promotions (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  merchant_id INTEGER NOT NULL,
  promotion_name TEXT NOT NULL,
  promotion_type TEXT NOT NULL,
  promotion_rule TEXT NOT NULL,
  applicable_products TEXT DEFAULT NULL, -- refers to products
  member_levels TEXT DEFAULT NULL,
  product_scope TEXT NOT NULL DEFAULT 'all',
  product_scope_data TEXT DEFAULT NULL,
  member_scope TEXT NOT NULL DEFAULT 'all',
  member_scope_data TEXT DEFAULT NULL,
  min_amount REAL DEFAULT 0.00,
  max_discount REAL DEFAULT NULL,
  usage_limit INTEGER DEFAULT NULL,
  used_times INTEGER NOT NULL DEFAULT 0,
  start_time TEXT NOT NULL,
  end_time TEXT NOT NULL,
  is_recurring INTEGER NOT NULL DEFAULT 0,
  recurring_type TEXT NOT NULL DEFAULT 'none',
  recurring_config TEXT DEFAULT NULL,
  time_preset TEXT DEFAULT NULL,
  priority INTEGER NOT NULL DEFAULT 0,
  shared_discounts TEXT DEFAULT NULL,
  status INTEGER NOT NULL DEFAULT 1,
  created_at TEXT NOT NULL DEFAULT (datetime('now', 'localtime')),
  updated_at TEXT NOT NULL DEFAULT (datetime('now', 'localtime'))
);

CREATE TABLE IF NOT EXISTS coupon_templates (
  id INTEGER PRIMARY KEY AUTOINCREMENT, -- numbered by the server
  merchant_id INTEGER NOT NULL,
  template_name TEXT NOT NULL,
  coupon_type TEXT NOT NULL,
  discount_value REAL NOT NULL,
  min_amount REAL DEFAULT 0.00,
  max_discount REAL DEFAULT NULL,
  valid_days INTEGER NOT NULL DEFAULT 30,
  usage_limit_per_user INTEGER DEFAULT 1,
  total_quantity INTEGER NOT NULL,
  issued_quantity INTEGER NOT NULL DEFAULT 0,
  used_quantity INTEGER NOT NULL DEFAULT 0,
  applicable_products TEXT DEFAULT NULL, -- refers to products
  member_levels TEXT DEFAULT NULL,
  issue_rules TEXT DEFAULT NULL,
  usage_rules TEXT DEFAULT NULL,
  status INTEGER NOT NULL DEFAULT 1,
  created_at TEXT NOT NULL DEFAULT (datetime('now', 'localtime')),
  updated_at TEXT NOT NULL DEFAULT (datetime('now', 'localtime'))
);

CREATE TABLE IF NOT EXISTS coupons (
  id INTEGER PRIMARY KEY AUTOINCREMENT, -- numbered by the server
  merchant_id INTEGER NOT NULL,
  template_id INTEGER DEFAULT NULL, -- refers to coupon_templates
  member_id INTEGER DEFAULT NULL, -- refers to members
  coupon_code TEXT DEFAULT NULL,
  coupon_name TEXT DEFAULT NULL,
  coupon_type TEXT DEFAULT NULL,
  discount_value REAL DEFAULT 0,
  min_amount REAL DEFAULT 0.00,
  max_discount REAL DEFAULT NULL,
  issue_date TEXT DEFAULT (datetime('now', 'localtime')),
  start_time TEXT DEFAULT NULL,
  end_time TEXT DEFAULT NULL,
  used_at TEXT DEFAULT NULL,
  order_id INTEGER DEFAULT NULL, -- refers to orders
  status TEXT DEFAULT 'unused'
);
CREATE INDEX IF NOT EXISTS idx_coupons_member ON coupons(member_id);

CREATE TABLE IF NOT EXISTS member_coupons (
  coupon_id INTEGER PRIMARY KEY AUTOINCREMENT,
  merchant_id INTEGER NOT NULL,
  template_id INTEGER NOT NULL, -- refers to coupon_templates
  member_id INTEGER NOT NULL, -- refers to members
  coupon_code TEXT NOT NULL,
  title TEXT NOT NULL,
  rule_config TEXT NOT NULL,
  status TEXT NOT NULL DEFAULT 'unused',
  valid_start TEXT NOT NULL,
  valid_end TEXT NOT NULL,
  used_order_id INTEGER DEFAULT NULL, -- refers to orders
  used_at TEXT DEFAULT NULL,
  source TEXT NOT NULL DEFAULT 'manual',
  source_id INTEGER DEFAULT NULL,
  issued_at TEXT NOT NULL DEFAULT (datetime('now', 'localtime'))
);
CREATE INDEX IF NOT EXISTS idx_member_coupons_member ON member_coupons(member_id);
