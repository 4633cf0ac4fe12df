-- Label-printing scales and what they were last sent; what the servers of shelf labels lack.

CREATE TABLE IF NOT EXISTS barcode_scale_devices (
  id TEXT PRIMARY KEY,
  name TEXT NOT NULL,
  brand TEXT NOT NULL DEFAULT '大华',
  ip TEXT NOT NULL,
  port INTEGER NOT NULL DEFAULT 4001,
  barcodeFormat TEXT DEFAULT '13位小计码 FF WWWWW EEEEE C',
  prefixCode TEXT DEFAULT '22',
  isEnabled INTEGER DEFAULT 1,
  categoryFilter TEXT,
  lastSyncTime TEXT,
  syncedCount INTEGER DEFAULT 0,
  created_at TEXT DEFAULT (datetime('now', 'localtime')),
  updated_at TEXT DEFAULT (datetime('now', 'localtime'))
);

CREATE TABLE IF NOT EXISTS barcode_scale_sync_logs (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  device_id TEXT NOT NULL,
  device_name TEXT,
  sync_time TEXT NOT NULL,
  sync_type TEXT DEFAULT 'full',
  synced_count INTEGER DEFAULT 0,
  failed_count INTEGER DEFAULT 0,
  success INTEGER DEFAULT 1,
  error_message TEXT,
  created_at TEXT DEFAULT (datetime('now', 'localtime'))
);

CREATE TABLE IF NOT EXISTS barcode_scale_product_versions (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  product_id INTEGER NOT NULL, -- refers to products
  plu_code INTEGER NOT NULL,
  price REAL NOT NULL,
  name TEXT NOT NULL,
  is_counted INTEGER NOT NULL DEFAULT 0,
  version INTEGER DEFAULT 1,
  last_sync_time TEXT,
  created_at TEXT DEFAULT (datetime('now', 'localtime')),
  updated_at TEXT DEFAULT (datetime('now', 'localtime')),
  UNIQUE(product_id)
);

-- A product that a server has not been told of as it is now.
CREATE TABLE IF NOT EXISTS price_tag_changes (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  server_id TEXT NOT NULL,
  product_id INTEGER NOT NULL, -- refers to products
  UNIQUE(server_id, product_id)
);
