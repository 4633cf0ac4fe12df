-- Wholesale customers and their documents.

CREATE TABLE IF NOT EXISTS wholesalers (
  id INTEGER PRIMARY KEY AUTOINCREMENT, -- numbered by the server
  merchant_id INTEGER NOT NULL,
  wholesaler_code TEXT DEFAULT NULL,
  wholesaler_name TEXT NOT NULL,
  contact_person TEXT DEFAULT NULL,
  phone TEXT DEFAULT NULL,
  email TEXT DEFAULT NULL,
  address TEXT DEFAULT NULL,
  business_license TEXT DEFAULT NULL,
  tax_number TEXT DEFAULT NULL,
  bank_account TEXT DEFAULT NULL,
  bank_name TEXT DEFAULT NULL,
  payment_terms TEXT DEFAULT NULL,
  credit_limit REAL DEFAULT 0.00,
  balance REAL DEFAULT 0.00,
  discount_rate REAL DEFAULT 100.00,
  total_orders INTEGER NOT NULL DEFAULT 0,
  total_amount REAL NOT NULL DEFAULT 0.00,
  last_order_at TEXT DEFAULT NULL,
  status INTEGER NOT NULL DEFAULT 1,
  remark TEXT DEFAULT NULL,
  deleted INTEGER DEFAULT 0,
  sync_status INTEGER DEFAULT 0,
  is_synced INTEGER DEFAULT 0,
  cloud_id INTEGER DEFAULT NULL,
  local_updated_at TEXT DEFAULT NULL,
  created_at TEXT DEFAULT (datetime('now', 'localtime')),
  updated_at TEXT DEFAULT (datetime('now', 'localtime')),
  UNIQUE(merchant_id, wholesaler_code)
);

CREATE TABLE IF NOT EXISTS wholesale_orders (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  merchant_id INTEGER NOT NULL,
  wholesale_no TEXT NOT NULL UNIQUE,
  wholesaler_id INTEGER DEFAULT NULL, -- refers to wholesalers
  wholesaler_name TEXT NOT NULL,
  wholesaler_phone TEXT DEFAULT NULL,
  customer_id INTEGER DEFAULT NULL, -- refers to members
  customer_name TEXT DEFAULT NULL,
  total_quantity INTEGER NOT NULL DEFAULT 0,
  total_amount REAL NOT NULL DEFAULT 0.00,
  discount_amount REAL NOT NULL DEFAULT 0.00,
  final_amount REAL NOT NULL DEFAULT 0.00,
  paid_amount REAL NOT NULL DEFAULT 0.00,
  payment_status TEXT NOT NULL DEFAULT 'pending',
  payment_method TEXT NOT NULL DEFAULT 'cash',
  delivery_required INTEGER NOT NULL DEFAULT 0,
  delivery_address TEXT DEFAULT NULL,
  delivery_fee REAL NOT NULL DEFAULT 0.00,
  operator_id INTEGER DEFAULT NULL,
  operator_name TEXT DEFAULT NULL,
  remark TEXT DEFAULT NULL,
  is_local INTEGER DEFAULT 0,
  is_synced INTEGER DEFAULT 1,
  sync_status INTEGER DEFAULT 0,
  local_updated_at TEXT DEFAULT NULL,
  created_at TEXT NOT NULL DEFAULT (datetime('now', 'localtime')),
  updated_at TEXT NOT NULL DEFAULT (datetime('now', 'localtime')),
  audit_status TEXT DEFAULT 'draft',
  audited_at TEXT DEFAULT NULL,
  audited_by INTEGER DEFAULT NULL
);

CREATE TABLE IF NOT EXISTS wholesale_order_details (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  order_id INTEGER NOT NULL, -- refers to wholesale_orders
  product_id INTEGER NOT NULL, -- refers to products
  product_name TEXT NOT NULL,
  product_code TEXT DEFAULT NULL,
  barcode TEXT DEFAULT NULL,
  quantity REAL NOT NULL DEFAULT 0.000,
  unit_price REAL NOT NULL DEFAULT 0.00,
  amount REAL NOT NULL DEFAULT 0.00,
  is_local INTEGER DEFAULT 0,
  is_synced INTEGER DEFAULT 1,
  sync_status INTEGER DEFAULT 0,
  local_updated_at TEXT DEFAULT NULL,
  created_at TEXT NOT NULL DEFAULT (datetime('now', 'localtime'))
);
CREATE INDEX IF NOT EXISTS idx_wholesale_order_details_order ON wholesale_order_details(order_id);

CREATE TABLE IF NOT EXISTS wholesale_returns (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  merchant_id INTEGER NOT NULL,
  return_no TEXT NOT NULL UNIQUE,
  original_order_no TEXT DEFAULT NULL,
  wholesaler_name TEXT NOT NULL,
  wholesaler_phone TEXT DEFAULT NULL,
  return_reason TEXT DEFAULT NULL,
  return_amount REAL NOT NULL DEFAULT 0.00,
  return_quantity INTEGER NOT NULL DEFAULT 0,
  status TEXT NOT NULL DEFAULT 'pending',
  operator_id INTEGER NOT NULL,
  operator_name TEXT DEFAULT NULL,
  remark TEXT DEFAULT NULL,
  audit_status TEXT DEFAULT 'draft',
  audited_at TEXT DEFAULT NULL,
  audited_by INTEGER DEFAULT NULL,
  created_at TEXT NOT NULL DEFAULT (datetime('now', 'localtime')),
  updated_at TEXT NOT NULL DEFAULT (datetime('now', 'localtime'))
);

CREATE TABLE IF NOT EXISTS wholesale_return_items (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  return_id INTEGER NOT NULL,
  product_id INTEGER NOT NULL, -- refers to products
  product_name TEXT NOT NULL,
  product_code TEXT DEFAULT NULL,
  barcode TEXT DEFAULT NULL,
  unit_price REAL NOT NULL DEFAULT 0.00,
  return_quantity REAL NOT NULL DEFAULT 0.000,
  return_amount REAL NOT NULL DEFAULT 0.00,
  created_at TEXT NOT NULL DEFAULT (datetime('now', 'localtime'))
);
CREATE INDEX IF NOT EXISTS idx_wholesale_return_items_return ON wholesale_return_items(return_id);
