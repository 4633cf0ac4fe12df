-- The session, the settings of the merchant, the staff and what they did.

CREATE TABLE IF NOT EXISTS app_settings (
  key TEXT PRIMARY KEY,
  value TEXT NOT NULL,
  created_at TEXT DEFAULT (datetime('now', 'localtime')),
  updated_at TEXT DEFAULT (datetime('now', 'localtime'))
);

CREATE TABLE IF NOT EXISTS local_config (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  key TEXT UNIQUE NOT NULL,
  value TEXT,
  description TEXT,
  created_at TEXT DEFAULT (datetime('now', 'localtime')),
  updated_at TEXT DEFAULT (datetime('now', 'localtime'))
);

CREATE TABLE IF NOT EXISTS local_employees (
  id INTEGER PRIMARY KEY,
  merchant_id INTEGER NOT NULL,
  employee_code TEXT NOT NULL,
  employee_name TEXT NOT NULL,
  phone TEXT,
  login_account TEXT NOT NULL,
  password_hash TEXT NOT NULL,
  role TEXT DEFAULT 'cashier',
  permissions TEXT,
  avatar TEXT,
  status INTEGER DEFAULT 1,
  last_login_time TEXT,
  last_sync_time TEXT,
  created_at TEXT DEFAULT (datetime('now', 'localtime')),
  updated_at TEXT DEFAULT (datetime('now', 'localtime'))
);

CREATE TABLE IF NOT EXISTS employees (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  merchant_id INTEGER,
  employee_code TEXT DEFAULT NULL,
  employee_name TEXT DEFAULT '',
  phone TEXT DEFAULT NULL,
  login_account TEXT DEFAULT NULL,
  role TEXT DEFAULT 'cashier',
  permissions TEXT DEFAULT NULL,
  avatar TEXT DEFAULT NULL,
  status INTEGER DEFAULT 1,
  created_at TEXT DEFAULT (datetime('now', 'localtime')),
  updated_at TEXT DEFAULT (datetime('now', 'localtime'))
);

CREATE TABLE IF NOT EXISTS operation_logs (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  operation_type TEXT NOT NULL,
  operator_id TEXT NOT NULL,
  operator_name TEXT NOT NULL,
  description TEXT NOT NULL,
  order_no TEXT,
  amount REAL,
  before_value TEXT,
  after_value TEXT,
  extra TEXT,
  created_at INTEGER NOT NULL
);
CREATE INDEX IF NOT EXISTS idx_oplog_type ON operation_logs(operation_type);
CREATE INDEX IF NOT EXISTS idx_oplog_time ON operation_logs(created_at);
CREATE INDEX IF NOT EXISTS idx_oplog_operator ON operation_logs(operator_id);
