-- Suppliers, purchasing and stock movements.

CREATE TABLE IF NOT EXISTS suppliers (
  id INTEGER PRIMARY KEY AUTOINCREMENT, -- numbered by the server
  merchant_id INTEGER NOT NULL,
  supplier_code TEXT DEFAULT NULL,
  supplier_name TEXT NOT NULL,
  mnemonic_code TEXT DEFAULT '',
  contact_person TEXT DEFAULT NULL,
  phone TEXT DEFAULT NULL,
  email TEXT DEFAULT NULL,
  address TEXT DEFAULT NULL,
  payment_terms TEXT DEFAULT NULL,
  credit_limit REAL DEFAULT 0.00,
  total_debt REAL NOT NULL DEFAULT 0.00,
  status INTEGER NOT NULL DEFAULT 1,
  created_at TEXT NOT NULL DEFAULT (datetime('now', 'localtime')),
  updated_at TEXT NOT NULL DEFAULT (datetime('now', 'localtime')),
  cloud_id INTEGER DEFAULT NULL
);

CREATE TABLE IF NOT EXISTS stock_records (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  merchant_id INTEGER NOT NULL,
  store_id INTEGER DEFAULT NULL,
  product_id INTEGER NOT NULL, -- refers to products
  product_name TEXT DEFAULT NULL,
  barcode TEXT DEFAULT NULL,
  change_type TEXT DEFAULT NULL,
  record_type TEXT NOT NULL,
  business_type TEXT DEFAULT NULL,
  quantity_change INTEGER NOT NULL,
  stock_before INTEGER NOT NULL,
  stock_after INTEGER NOT NULL,
  unit_cost REAL DEFAULT NULL,
  total_cost REAL DEFAULT NULL,
  reason TEXT DEFAULT NULL,
  reference_no TEXT DEFAULT NULL,
  reference_type TEXT DEFAULT NULL,
  reference_id INTEGER DEFAULT NULL,
  operator_id INTEGER NOT NULL,
  operator_name TEXT DEFAULT NULL,
  remark TEXT DEFAULT NULL,
  created_at TEXT NOT NULL DEFAULT (datetime('now', 'localtime'))
);
CREATE INDEX IF NOT EXISTS idx_stock_records_product ON stock_records(product_id);

CREATE TABLE IF NOT EXISTS purchase_orders (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  merchant_id INTEGER,
  purchase_no TEXT DEFAULT NULL,
  supplier_name TEXT DEFAULT NULL,
  total_amount REAL DEFAULT 0.00,
  created_at TEXT DEFAULT (datetime('now', 'localtime'))
);

CREATE TABLE IF NOT EXISTS purchase_order_items (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  order_id INTEGER NOT NULL,
  product_id INTEGER NOT NULL -- refers to products
);

CREATE TABLE IF NOT EXISTS purchase_inbounds (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  merchant_id INTEGER NOT NULL,
  inbound_no TEXT NOT NULL UNIQUE,
  purchase_order_id INTEGER DEFAULT NULL,
  supplier_id INTEGER NOT NULL, -- refers to suppliers
  supplier_name TEXT NOT NULL,
  total_quantity INTEGER NOT NULL DEFAULT 0,
  total_amount REAL NOT NULL DEFAULT 0.00,
  paid_amount REAL NOT NULL DEFAULT 0.00,
  payment_status TEXT NOT NULL DEFAULT 'pending',
  inbound_date TEXT NOT NULL,
  operator_id INTEGER NOT NULL,
  operator_name TEXT DEFAULT NULL,
  remark TEXT DEFAULT NULL,
  products TEXT, -- refers to products
  created_at TEXT NOT NULL DEFAULT (datetime('now', 'localtime')),
  updated_at TEXT NOT NULL DEFAULT (datetime('now', 'localtime')),
  audit_status TEXT DEFAULT 'draft'
);

CREATE TABLE IF NOT EXISTS purchase_inbound_items (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  inbound_id INTEGER NOT NULL,
  product_id INTEGER NOT NULL -- refers to products
);

CREATE TABLE IF NOT EXISTS purchase_returns (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  merchant_id INTEGER NOT NULL,
  return_no TEXT NOT NULL UNIQUE,
  supplier_id INTEGER DEFAULT NULL, -- refers to suppliers
  supplier_name TEXT NOT NULL,
  supplier_phone TEXT DEFAULT NULL,
  inbound_id INTEGER DEFAULT NULL,
  inbound_no TEXT DEFAULT NULL,
  product_name TEXT DEFAULT '',
  return_quantity INTEGER DEFAULT 0,
  return_amount REAL DEFAULT 0.00,
  total_quantity INTEGER DEFAULT 0,
  total_amount REAL DEFAULT 0.00,
  return_reason TEXT DEFAULT NULL,
  products TEXT, -- refers to products
  remark TEXT DEFAULT NULL,
  return_date TEXT DEFAULT NULL,
  status TEXT NOT NULL DEFAULT 'pending',
  operator_id INTEGER DEFAULT NULL,
  operator_name TEXT DEFAULT '',
  created_at TEXT NOT NULL DEFAULT (datetime('now', 'localtime')),
  updated_at TEXT NOT NULL DEFAULT (datetime('now', 'localtime'))
);
