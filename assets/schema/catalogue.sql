-- Products, their categories, units and batches.

CREATE TABLE IF NOT EXISTS products (
  id INTEGER PRIMARY KEY AUTOINCREMENT, -- numbered by the server
  merchant_id INTEGER,
  product_code TEXT DEFAULT NULL,
  product_name TEXT DEFAULT '',
  barcode TEXT DEFAULT NULL,
  plu_code TEXT DEFAULT NULL,
  category_id INTEGER DEFAULT NULL, -- refers to product_categories
  brand TEXT DEFAULT NULL,
  retail_price REAL DEFAULT 0.00,
  purchase_price REAL DEFAULT NULL,
  cost_price REAL DEFAULT NULL,
  wholesale_price REAL DEFAULT NULL,
  member_price REAL DEFAULT NULL,
  current_stock REAL DEFAULT 0,
  unit TEXT DEFAULT '件',
  unit_name TEXT DEFAULT '件',
  unit_type TEXT DEFAULT NULL,
  spec TEXT DEFAULT NULL,
  product_type TEXT DEFAULT 'normal',
  is_weighed INTEGER DEFAULT NULL,
  product_image TEXT DEFAULT NULL,
  image_url TEXT DEFAULT NULL,
  description TEXT DEFAULT NULL,
  mnemonic_code TEXT DEFAULT '',
  pinyin TEXT DEFAULT NULL,
  has_big_package INTEGER DEFAULT NULL,
  big_package_price REAL DEFAULT NULL,
  big_package_ratio REAL DEFAULT NULL,
  big_package_unit TEXT DEFAULT NULL,
  gift_points INTEGER DEFAULT NULL,
  enable_points INTEGER DEFAULT NULL,
  enable_member_price INTEGER DEFAULT NULL,
  remarks TEXT DEFAULT NULL,
  ai_feature_vector TEXT DEFAULT NULL,
  ai_feature_updated_at INTEGER DEFAULT NULL,
  ai_recognition_count INTEGER DEFAULT 0,
  status INTEGER DEFAULT 1,
  sync_status INTEGER DEFAULT 0,
  created_at TEXT DEFAULT (datetime('now', 'localtime')),
  updated_at TEXT DEFAULT (datetime('now', 'localtime')),
  allow_oversell INTEGER DEFAULT 1,
  master_product_id INTEGER DEFAULT NULL, -- refers to products
  master_product_barcode TEXT DEFAULT NULL,
  extra_barcodes TEXT DEFAULT NULL,
  small_package_barcode TEXT DEFAULT NULL,
  small_package_name TEXT DEFAULT NULL,
  small_package_price REAL DEFAULT NULL,
  packaging_quantity REAL DEFAULT NULL,
  allow_points INTEGER DEFAULT 1,
  is_discount INTEGER DEFAULT 1,
  allow_miniprogram_display INTEGER DEFAULT 1,
  cloud_image_url TEXT DEFAULT NULL,
  production_date TEXT DEFAULT NULL,
  shelf_life INTEGER DEFAULT NULL,
  enable_expiry_alert INTEGER DEFAULT 0,
  alert_days INTEGER DEFAULT 7,
  supplier_id INTEGER DEFAULT NULL, -- refers to suppliers
  supplier_name TEXT DEFAULT NULL,
  origin TEXT DEFAULT NULL,
  specifications TEXT DEFAULT NULL,
  safety_stock INTEGER DEFAULT NULL,
  parent_product_id INTEGER DEFAULT NULL, -- refers to products
  large_package_name TEXT DEFAULT NULL,
  large_package_quantity REAL DEFAULT NULL,
  large_package_barcode TEXT DEFAULT NULL,
  is_weighing INTEGER DEFAULT 0,
  is_sold_out INTEGER DEFAULT 0,
  daily_remaining INTEGER,
  is_temporary INTEGER DEFAULT 0,
  pinyin_code TEXT,
  kitchen_id INTEGER,
  line_price REAL,
  packing_fee REAL DEFAULT 0,
  tax_rate REAL DEFAULT 0,
  show_in_miniapp INTEGER DEFAULT 1,
  is_dish INTEGER DEFAULT 0,
  spec_group_id INTEGER,
  practice_group_id INTEGER,
  addition_group_id INTEGER,
  sort_order INTEGER DEFAULT 0,
  is_absent INTEGER DEFAULT 0 -- the server has deleted it: its barcode is free again
);
CREATE INDEX IF NOT EXISTS idx_products_barcode ON products(barcode);
CREATE INDEX IF NOT EXISTS idx_products_plu_code ON products(plu_code);
CREATE INDEX IF NOT EXISTS idx_products_category ON products(category_id);
CREATE INDEX IF NOT EXISTS idx_products_unit ON products(unit);
CREATE INDEX IF NOT EXISTS idx_products_small_package ON products(small_package_barcode);
CREATE INDEX IF NOT EXISTS idx_products_master ON products(master_product_barcode);

-- Every code in products.extra_barcodes, kept by triggers: a scanned code is found without reading all products.
CREATE TABLE IF NOT EXISTS product_extra_barcodes (
  barcode TEXT NOT NULL,
  product_id INTEGER NOT NULL -- refers to products
);
CREATE INDEX IF NOT EXISTS idx_product_extra_barcodes_barcode ON product_extra_barcodes(barcode);
CREATE INDEX IF NOT EXISTS idx_product_extra_barcodes_product ON product_extra_barcodes(product_id);

CREATE TABLE IF NOT EXISTS product_categories (
  id INTEGER PRIMARY KEY AUTOINCREMENT, -- numbered by the server
  merchant_id INTEGER,
  category_name TEXT DEFAULT '',
  parent_id INTEGER DEFAULT 0, -- refers to product_categories
  icon TEXT DEFAULT NULL,
  sort_order INTEGER DEFAULT 0,
  status INTEGER DEFAULT 1,
  created_at TEXT DEFAULT (datetime('now', 'localtime')),
  updated_at TEXT DEFAULT (datetime('now', 'localtime')),
  is_deleted INTEGER DEFAULT 0,
  cloud_id INTEGER DEFAULT NULL,
  mnemonic_code TEXT DEFAULT '',
  sync_status INTEGER DEFAULT 0
);

CREATE TABLE IF NOT EXISTS product_units (
  id INTEGER PRIMARY KEY AUTOINCREMENT, -- numbered by the server
  merchant_id INTEGER,
  unit_name TEXT DEFAULT '',
  unit_type TEXT DEFAULT '普通',
  sort_order INTEGER DEFAULT 0,
  status INTEGER DEFAULT 1,
  sync_status INTEGER DEFAULT 0,
  created_at TEXT DEFAULT (datetime('now', 'localtime')),
  updated_at TEXT DEFAULT (datetime('now', 'localtime')),
  is_deleted INTEGER DEFAULT 0,
  cloud_id INTEGER DEFAULT NULL,
  mnemonic_code TEXT DEFAULT ''
);

CREATE TABLE IF NOT EXISTS product_batches (
  id INTEGER PRIMARY KEY AUTOINCREMENT, -- numbered by the server
  merchant_id INTEGER NOT NULL,
  product_id INTEGER NOT NULL, -- refers to products
  batch_no TEXT NOT NULL,
  production_date TEXT NOT NULL,
  expiry_date TEXT NOT NULL,
  shelf_life INTEGER NOT NULL DEFAULT 365,
  quantity REAL NOT NULL DEFAULT 0,
  remaining_quantity REAL NOT NULL DEFAULT 0,
  purchase_price REAL DEFAULT NULL,
  supplier_id INTEGER DEFAULT NULL, -- refers to suppliers
  supplier_name TEXT DEFAULT NULL,
  inbound_id INTEGER DEFAULT NULL,
  remark TEXT DEFAULT NULL,
  status INTEGER NOT NULL DEFAULT 1,
  is_synced INTEGER DEFAULT 0,
  cloud_id INTEGER DEFAULT NULL,
  created_at TEXT DEFAULT (datetime('now', 'localtime')),
  updated_at TEXT DEFAULT (datetime('now', 'localtime')),
  UNIQUE(merchant_id, batch_no)
);
CREATE INDEX IF NOT EXISTS idx_product_batches_product ON product_batches(product_id);
