-- What waits for the server and what came from it.

-- lies here alone as changes while status IS NOT 2
CREATE TABLE IF NOT EXISTS sync_queue (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  merchant_id INTEGER,
  table_name TEXT NOT NULL,
  record_id INTEGER NOT NULL,
  sync_type TEXT,
  operation TEXT,
  data_json TEXT,
  data TEXT,
  priority INTEGER DEFAULT 5,
  status INTEGER DEFAULT 0,
  sync_status TEXT DEFAULT 'pending',
  retry_count INTEGER DEFAULT 0,
  max_retry INTEGER DEFAULT 3,
  error_message TEXT,
  last_error TEXT,
  created_at INTEGER,
  updated_at INTEGER,
  last_attempt_at TEXT,
  completed_at TEXT,
  synced_at INTEGER
);
CREATE INDEX IF NOT EXISTS idx_sync_queue_record ON sync_queue(table_name, record_id);

-- What the server must do once, from its sending until somebody knows how it ended.
-- lies here alone as changes
CREATE TABLE IF NOT EXISTS server_changes (
  change_no TEXT PRIMARY KEY,
  kind TEXT NOT NULL,
  data TEXT NOT NULL,
  seen TEXT NOT NULL,
  sent_at INTEGER NOT NULL,
  -- The server agreed, and what follows here could not be written yet.
  is_accepted INTEGER NOT NULL DEFAULT 0
);

-- Records that were made here, or were known by another number, before the server's number for them came.
CREATE TABLE IF NOT EXISTS renumbered_records (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  table_name TEXT NOT NULL,
  old_id INTEGER NOT NULL,
  new_id INTEGER NOT NULL
);
CREATE INDEX IF NOT EXISTS idx_renumbered_records_old ON renumbered_records(table_name, old_id);

CREATE TABLE IF NOT EXISTS sync_metadata (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  table_name TEXT NOT NULL UNIQUE,
  last_sync_time INTEGER DEFAULT 0,
  sync_type TEXT DEFAULT 'full',
  sync_count INTEGER DEFAULT 0,
  created_at INTEGER DEFAULT (strftime('%s', 'now')),
  updated_at INTEGER DEFAULT (strftime('%s', 'now'))
);

CREATE TABLE IF NOT EXISTS sync_versions (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  table_name TEXT NOT NULL UNIQUE,
  last_sync_version INTEGER DEFAULT 0,
  last_sync_time TEXT,
  last_sync_count INTEGER DEFAULT 0,
  total_records INTEGER DEFAULT 0,
  sync_status TEXT DEFAULT 'idle',
  error_message TEXT,
  updated_at TEXT DEFAULT (datetime('now', 'localtime'))
);

CREATE TABLE IF NOT EXISTS sync_conflicts (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  merchant_id INTEGER NOT NULL,
  table_name TEXT NOT NULL,
  record_id INTEGER NOT NULL,
  server_data TEXT DEFAULT NULL,
  client_data TEXT DEFAULT NULL,
  conflict_time TEXT NOT NULL DEFAULT (datetime('now', 'localtime')),
  resolved INTEGER DEFAULT 0,
  resolution_strategy TEXT DEFAULT NULL,
  resolved_at TEXT DEFAULT NULL
);
