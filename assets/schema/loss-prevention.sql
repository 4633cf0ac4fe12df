-- Labels that bear a number of their own, from their printing until somebody has paid for the goods. `to_tell`: how often the
-- other tills must still be told of the row; -1 where its turns are over and no main till was there. `sale_line`: for which
-- line of a sale it was printed.
CREATE TABLE IF NOT EXISTS label_print_log (
  trace_no TEXT PRIMARY KEY,
  barcode13 TEXT NOT NULL,
  plu TEXT,
  product_id INTEGER, -- refers to products
  product_name TEXT,
  weight REAL,
  amount REAL,
  device_seq INTEGER NOT NULL,
  print_date TEXT NOT NULL,
  print_time INTEGER NOT NULL,
  operator_id TEXT,
  operator_name TEXT,
  status INTEGER NOT NULL DEFAULT 0,
  settle_time INTEGER,
  settle_device INTEGER,
  scan_count INTEGER NOT NULL DEFAULT 0,
  weight_check INTEGER NOT NULL DEFAULT 0,
  actual_weight REAL,
  reprint_of TEXT,
  upload_status INTEGER NOT NULL DEFAULT 0,
  handle_status INTEGER NOT NULL DEFAULT 0,
  handle_by TEXT,
  handle_time INTEGER,
  handle_note TEXT,
  overtime_deadline INTEGER,
  is_mirror INTEGER NOT NULL DEFAULT 0,
  src_alias TEXT,
  src_device_code TEXT,
  sale_line TEXT,
  to_tell INTEGER NOT NULL DEFAULT 0
);
CREATE INDEX IF NOT EXISTS idx_lpl_status_time ON label_print_log(status, print_time);
CREATE INDEX IF NOT EXISTS idx_lpl_barcode13 ON label_print_log(barcode13);
CREATE INDEX IF NOT EXISTS idx_lpl_upload ON label_print_log(upload_status);
CREATE INDEX IF NOT EXISTS idx_lpl_to_tell ON label_print_log(to_tell);
CREATE INDEX IF NOT EXISTS idx_lpl_sale_line ON label_print_log(sale_line);
