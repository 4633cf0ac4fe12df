-- Sales and what follows them.

-- lies here alone as changes while sync_status IS NOT 1 AND id NOT IN (SELECT record_id FROM sync_queue WHERE table_name = 'orders' AND status IS NOT 2)
CREATE TABLE IF NOT EXISTS orders (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  merchant_id INTEGER,
  order_no TEXT NOT NULL,
  member_id INTEGER DEFAULT NULL, -- refers to members
  member_phone TEXT DEFAULT NULL,
  total_quantity REAL DEFAULT 0,
  original_amount REAL DEFAULT 0.00,
  device_id INTEGER DEFAULT NULL,
  payment_channel TEXT DEFAULT NULL,
  points_earned REAL DEFAULT 0,
  points_used INTEGER DEFAULT 0,
  coupon_id INTEGER DEFAULT NULL, -- refers to coupons
  coupon_code TEXT DEFAULT NULL,
  table_number TEXT DEFAULT NULL,
  table_name TEXT DEFAULT NULL,
  waiter_id INTEGER DEFAULT NULL,
  waiter_name TEXT DEFAULT NULL,
  order_source TEXT DEFAULT NULL,
  delivery_address TEXT DEFAULT NULL,
  delivery_phone TEXT DEFAULT NULL,
  cloud_id INTEGER DEFAULT NULL,
  cloud_no TEXT DEFAULT NULL, -- its number at the server, where another till's sale had taken its own
  paid_at INTEGER DEFAULT NULL,
  synced_at INTEGER DEFAULT NULL,
  created_at INTEGER DEFAULT (strftime('%s', 'now')),
  updated_at INTEGER DEFAULT (strftime('%s', 'now')),
  transaction_id TEXT DEFAULT NULL,
  sxf_uuid TEXT DEFAULT NULL,
  store_name TEXT DEFAULT NULL,
  activity_name TEXT DEFAULT NULL,
  member_name TEXT DEFAULT NULL,
  member_no TEXT DEFAULT NULL,
  member_discount REAL DEFAULT 0.00,
  activity_discount REAL DEFAULT 0.00,
  rounding_amount REAL DEFAULT 0.00,
  price_adjustment REAL DEFAULT 0.00,
  manual_discount REAL DEFAULT 0.00,
  points_discount REAL DEFAULT 0.00,
  coupon_discount REAL DEFAULT 0.00,
  order_type TEXT DEFAULT NULL,
  total_amount REAL DEFAULT 0.00,
  discount_amount REAL DEFAULT 0.00,
  final_amount REAL DEFAULT 0.00,
  paid_amount REAL DEFAULT 0.00,
  change_amount REAL DEFAULT 0.00,
  payment_method TEXT DEFAULT NULL,
  payment_status TEXT DEFAULT NULL,
  order_status TEXT DEFAULT NULL,
  sorting_status TEXT DEFAULT NULL, -- pending or completed, where its goods are picked; ended or unlisted, where nobody picks them any more
  remark TEXT DEFAULT NULL,
  cashier_id INTEGER DEFAULT 0,
  cashier_name TEXT DEFAULT NULL,
  sync_status INTEGER DEFAULT 0,
  wechat_amount REAL DEFAULT 0.00,
  alipay_amount REAL DEFAULT 0.00,
  cash_amount REAL DEFAULT 0.00,
  scan_amount REAL DEFAULT 0.00,
  member_card_amount REAL DEFAULT 0.00,
  bank_code_amount REAL DEFAULT 0.00,
  refund_amount REAL DEFAULT 0.00,
  refund_status TEXT DEFAULT NULL,
  refund_reason TEXT DEFAULT NULL,
  member_balance_after REAL DEFAULT NULL,
  member_points_after REAL DEFAULT NULL,
  daily_serial INTEGER DEFAULT NULL,
  table_id INTEGER,
  area_name TEXT,
  guest_count INTEGER DEFAULT 0,
  pickup_no TEXT,
  queue_no TEXT,
  pickup_status TEXT DEFAULT 'waiting',
  call_count INTEGER DEFAULT 0,
  pickup_time INTEGER,
  dining_type TEXT,
  business_type TEXT,
  service_fee REAL NOT NULL DEFAULT 0,
  packing_fee REAL NOT NULL DEFAULT 0,
  tax_amount REAL NOT NULL DEFAULT 0,
  kitchen_status TEXT,
  batch_count INTEGER NOT NULL DEFAULT 1,
  is_reversed INTEGER NOT NULL DEFAULT 0,
  reversed_at INTEGER,
  reversed_by INTEGER,
  deposit_deduction REAL NOT NULL DEFAULT 0,
  shift_id INTEGER DEFAULT NULL -- the handover that counted it; none while its shift is open
);
CREATE INDEX IF NOT EXISTS idx_orders_merchant_created ON orders(merchant_id, created_at);
CREATE INDEX IF NOT EXISTS idx_orders_created_at ON orders(created_at);
CREATE INDEX IF NOT EXISTS idx_orders_paid_at ON orders(paid_at);
CREATE INDEX IF NOT EXISTS idx_orders_order_no ON orders(order_no);
CREATE INDEX IF NOT EXISTS idx_orders_payment_status ON orders(payment_status);
CREATE INDEX IF NOT EXISTS idx_orders_member ON orders(member_id);
CREATE INDEX IF NOT EXISTS idx_orders_member_no ON orders(member_no);
CREATE INDEX IF NOT EXISTS idx_orders_member_phone ON orders(member_phone);
CREATE INDEX IF NOT EXISTS idx_orders_member_name ON orders(member_name);
CREATE INDEX IF NOT EXISTS idx_orders_sync_status ON orders(sync_status);
CREATE INDEX IF NOT EXISTS idx_orders_shift ON orders(shift_id);
-- Finds the few that are no sales at a till.
CREATE INDEX IF NOT EXISTS idx_orders_type ON orders(order_type);

CREATE TABLE IF NOT EXISTS order_items (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  order_id INTEGER NOT NULL, -- refers to orders
  product_id INTEGER DEFAULT 0, -- refers to products
  product_name TEXT DEFAULT '',
  barcode TEXT DEFAULT NULL,
  plu_code TEXT DEFAULT NULL,
  quantity REAL DEFAULT 1,
  subtotal REAL DEFAULT 0.00,
  discount_amount REAL DEFAULT 0.00,
  created_at INTEGER DEFAULT (strftime('%s', 'now')),
  merchant_id INTEGER DEFAULT 0,
  is_gift INTEGER DEFAULT 0,
  is_member_price INTEGER DEFAULT 0,
  cost_price REAL DEFAULT NULL,
  profit REAL DEFAULT NULL,
  refunded_quantity REAL DEFAULT 0,
  promotion_name TEXT DEFAULT NULL,
  original_price REAL DEFAULT NULL,
  list_price REAL DEFAULT NULL,
  paid_amount REAL DEFAULT NULL,
  unit_price REAL DEFAULT 0,
  unit TEXT DEFAULT '个',
  spec_id INTEGER,
  spec_name TEXT,
  practice_id INTEGER,
  practice_name TEXT,
  additions TEXT,
  addition_price REAL DEFAULT 0,
  kitchen_id INTEGER,
  is_combo INTEGER DEFAULT 0,
  combo_items TEXT,
  is_rush INTEGER DEFAULT 0,
  item_status TEXT DEFAULT 'normal',
  round_id INTEGER,
  batch_no INTEGER,
  remark TEXT
);
-- With the names, by which the orders page searches, and the products, by which reports count orders.
CREATE INDEX IF NOT EXISTS idx_order_items_order_id ON order_items(order_id, product_name, product_id);
-- With all that a report over a long time adds up.
CREATE INDEX IF NOT EXISTS idx_order_items_product_id ON order_items(product_id, product_name, order_id, quantity, subtotal, is_gift, refunded_quantity, cost_price);

CREATE TABLE IF NOT EXISTS payment_records (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  merchant_id INTEGER,
  order_id INTEGER NOT NULL, -- refers to orders
  payment_no TEXT NOT NULL,
  payment_type TEXT DEFAULT 'full',
  payment_method TEXT NOT NULL DEFAULT 'cash',
  amount REAL NOT NULL DEFAULT 0.00,
  received_amount REAL DEFAULT 0.00,
  change_amount REAL DEFAULT 0.00,
  payment_status TEXT DEFAULT 'success',
  cashier_id INTEGER DEFAULT NULL,
  pay_order_no TEXT DEFAULT NULL,
  payment_channel TEXT DEFAULT NULL,
  transaction_id TEXT DEFAULT NULL,
  sxf_uuid TEXT DEFAULT NULL,
  member_card_no TEXT DEFAULT NULL,
  points_used REAL DEFAULT NULL,
  created_at TEXT DEFAULT (datetime('now', 'localtime')),
  updated_at TEXT DEFAULT (datetime('now', 'localtime'))
);
CREATE INDEX IF NOT EXISTS idx_payment_records_order ON payment_records(order_id);

-- lies here alone as refunds while refund_steps IS NOT NULL AND (refund_status = 'pending' OR refund_status = 'completed' AND instr(refund_steps, '"underWay":true'))
CREATE TABLE IF NOT EXISTS refunds (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  merchant_id INTEGER NOT NULL,
  order_id INTEGER NOT NULL, -- refers to orders
  payment_record_id INTEGER DEFAULT NULL,
  refund_no TEXT NOT NULL,
  refund_type TEXT NOT NULL DEFAULT 'partial',
  refund_amount REAL NOT NULL,
  refund_method TEXT NOT NULL DEFAULT 'original',
  refund_reason TEXT DEFAULT NULL,
  refund_items TEXT DEFAULT NULL, -- refers to products
  refund_steps TEXT DEFAULT NULL,
  refund_status TEXT NOT NULL DEFAULT 'pending',
  third_party_refund_no TEXT DEFAULT NULL,
  failure_reason TEXT DEFAULT NULL,
  operator_id INTEGER NOT NULL,
  operator_name TEXT DEFAULT NULL,
  member_id INTEGER DEFAULT NULL, -- refers to members
  member_card_refund REAL DEFAULT 0,
  points_refund REAL DEFAULT 0,
  points_deduct REAL DEFAULT 0,
  refund_to_balance REAL DEFAULT 0.00,
  refund_to_points INTEGER DEFAULT 0,
  approved_by INTEGER DEFAULT NULL,
  approved_at TEXT DEFAULT NULL,
  remark TEXT DEFAULT NULL,
  sync_status INTEGER DEFAULT 0,
  synced_at INTEGER DEFAULT NULL,
  created_at TEXT NOT NULL DEFAULT (datetime('now', 'localtime')),
  updated_at TEXT NOT NULL DEFAULT (datetime('now', 'localtime')),
  order_no TEXT DEFAULT NULL,
  completed_at TEXT DEFAULT NULL,
  shift_id INTEGER DEFAULT NULL
);
CREATE INDEX IF NOT EXISTS idx_refunds_order_id_status ON refunds(order_id, refund_status);

-- lies here alone as payments while status NOT IN ('confirmed', 'failed', 'cancelled')
CREATE TABLE IF NOT EXISTS pending_payments (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  merchant_id INTEGER,
  order_no TEXT NOT NULL,
  amount REAL NOT NULL,
  pay_type TEXT NOT NULL,
  pay_channel TEXT,
  auth_code TEXT,
  status TEXT DEFAULT 'pending',
  reason TEXT DEFAULT 'timeout',
  transaction_id TEXT,
  remark TEXT,
  cart_items_json TEXT,
  method TEXT,
  purpose TEXT,
  sxf_uuid TEXT,
  member_card_no TEXT,
  points_used REAL,
  taken INTEGER,
  order_remark TEXT,
  created_at TEXT NOT NULL,
  updated_at TEXT
);

-- What a channel has taken and keeps, or would not give back, and the cashier has given back from the drawer; as "cash", what went out on top of a refund that had arrived.
CREATE TABLE IF NOT EXISTS cash_returns (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  pay_order_no TEXT NOT NULL,
  method TEXT NOT NULL,
  amount REAL NOT NULL,
  created_at INTEGER NOT NULL,
  shift_id INTEGER DEFAULT NULL
);

CREATE TABLE IF NOT EXISTS shift_records (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  merchant_id INTEGER NOT NULL,
  shift_no TEXT NOT NULL,
  shift_date TEXT NOT NULL,
  shift_time TEXT NOT NULL,
  cashier_id INTEGER NOT NULL,
  cashier_name TEXT DEFAULT NULL,
  start_time TEXT DEFAULT NULL,
  end_time TEXT DEFAULT NULL,
  order_count INTEGER DEFAULT 0,
  total_amount REAL DEFAULT 0.00,
  cash_amount REAL DEFAULT 0.00,
  wechat_amount REAL DEFAULT 0.00,
  alipay_amount REAL DEFAULT 0.00,
  scan_amount REAL DEFAULT 0.00,
  balance_amount REAL DEFAULT 0.00,
  points_amount REAL DEFAULT 0.00,
  personal_wechat_amount REAL DEFAULT 0.00,
  refund_total REAL DEFAULT 0.00,
  recharge_total REAL DEFAULT 0.00,
  recharge_gift REAL DEFAULT 0.00,
  cash_reserve REAL DEFAULT 0.00,
  actual_cash REAL DEFAULT 0.00,
  difference REAL DEFAULT 0.00,
  status TEXT DEFAULT 'normal',
  is_synced INTEGER DEFAULT 0,
  remark TEXT,
  created_at TEXT DEFAULT (datetime('now', 'localtime')),
  updated_at TEXT DEFAULT (datetime('now', 'localtime'))
);

CREATE TABLE IF NOT EXISTS sorting_queue (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  merchant_id INTEGER NOT NULL,
  order_id TEXT NOT NULL,
  order_no TEXT NOT NULL,
  product_id INTEGER, -- refers to products
  barcode TEXT,
  product_name TEXT NOT NULL,
  quantity REAL NOT NULL DEFAULT 1,
  sorted_quantity REAL NOT NULL DEFAULT 0,
  status TEXT NOT NULL DEFAULT 'pending',
  source TEXT DEFAULT 'group_buy',
  created_at INTEGER NOT NULL,
  sorted_at INTEGER DEFAULT NULL
);

CREATE TABLE IF NOT EXISTS print_queue (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  order_no TEXT NOT NULL,
  print_type TEXT DEFAULT 'receipt',
  print_data TEXT,
  printer_name TEXT,
  copies INTEGER DEFAULT 1,
  status INTEGER DEFAULT 0,
  retry_count INTEGER DEFAULT 0,
  error_message TEXT,
  created_at TEXT DEFAULT (datetime('now', 'localtime')),
  printed_at TEXT
);

CREATE TABLE IF NOT EXISTS video_clips (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  order_no TEXT NOT NULL,
  start_time INTEGER NOT NULL,
  end_time INTEGER,
  file_path TEXT NOT NULL,
  file_size INTEGER DEFAULT 0,
  cashier TEXT,
  amount REAL DEFAULT 0,
  member_name TEXT,
  created_at INTEGER DEFAULT (strftime('%s', 'now'))
);
CREATE INDEX IF NOT EXISTS idx_video_order_no ON video_clips(order_no);
CREATE INDEX IF NOT EXISTS idx_video_start_time ON video_clips(start_time);

-- Sales that are no order yet: at the till, held, or set aside until their money is certain.
-- lies here alone as sales
CREATE TABLE IF NOT EXISTS open_sales (
  id TEXT PRIMARY KEY,
  till TEXT NOT NULL,
  state TEXT NOT NULL,
  sale TEXT NOT NULL,
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL
);
