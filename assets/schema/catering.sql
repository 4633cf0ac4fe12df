-- What a product lets its buyer choose: specifications, ways of preparing it, additions.

CREATE TABLE IF NOT EXISTS spec_groups (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  group_name TEXT NOT NULL,
  group_type TEXT DEFAULT 'single',
  is_required INTEGER NOT NULL DEFAULT 0,
  select_count INTEGER NOT NULL DEFAULT 1,
  sort_order INTEGER NOT NULL DEFAULT 0,
  status INTEGER NOT NULL DEFAULT 1,
  created_at TEXT DEFAULT (datetime('now','localtime')),
  updated_at TEXT DEFAULT (datetime('now','localtime')),
  sync_version INTEGER DEFAULT 0,
  is_deleted INTEGER NOT NULL DEFAULT 0
);

CREATE TABLE IF NOT EXISTS spec_group_items (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  group_id INTEGER NOT NULL,
  spec_name TEXT NOT NULL,
  item_name TEXT,
  price_adjust REAL NOT NULL DEFAULT 0,
  cost_price REAL,
  is_default INTEGER DEFAULT 0,
  is_multi_select INTEGER DEFAULT 0,
  sort_order INTEGER NOT NULL DEFAULT 0,
  status INTEGER NOT NULL DEFAULT 1,
  created_at TEXT DEFAULT (datetime('now','localtime')),
  sync_version INTEGER DEFAULT 0,
  is_deleted INTEGER NOT NULL DEFAULT 0
);

CREATE TABLE IF NOT EXISTS practice_groups (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  group_name TEXT NOT NULL,
  group_type TEXT DEFAULT 'single',
  is_required INTEGER NOT NULL DEFAULT 0,
  select_count INTEGER NOT NULL DEFAULT 1,
  sort_order INTEGER NOT NULL DEFAULT 0,
  status INTEGER NOT NULL DEFAULT 1,
  created_at TEXT DEFAULT (datetime('now','localtime')),
  updated_at TEXT DEFAULT (datetime('now','localtime')),
  sync_version INTEGER DEFAULT 0,
  is_deleted INTEGER NOT NULL DEFAULT 0
);

CREATE TABLE IF NOT EXISTS practice_group_items (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  group_id INTEGER NOT NULL,
  practice_name TEXT NOT NULL,
  item_name TEXT,
  extra_price REAL DEFAULT 0,
  is_default INTEGER DEFAULT 0,
  is_multi_select INTEGER DEFAULT 0,
  sort_order INTEGER DEFAULT 0,
  status INTEGER NOT NULL DEFAULT 1,
  created_at TEXT DEFAULT (datetime('now','localtime')),
  updated_at TEXT DEFAULT (datetime('now','localtime')),
  sync_version INTEGER DEFAULT 0,
  is_deleted INTEGER NOT NULL DEFAULT 0
);

CREATE TABLE IF NOT EXISTS addition_items (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  addition_name TEXT NOT NULL,
  item_name TEXT,
  price REAL NOT NULL DEFAULT 0,
  category TEXT,
  stock INTEGER,
  sort_order INTEGER DEFAULT 0,
  status INTEGER NOT NULL DEFAULT 1,
  created_at TEXT DEFAULT (datetime('now','localtime')),
  updated_at TEXT DEFAULT (datetime('now','localtime')),
  sync_version INTEGER DEFAULT 0,
  is_deleted INTEGER NOT NULL DEFAULT 0
);

CREATE TABLE IF NOT EXISTS dish_attr_links (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  dish_id INTEGER NOT NULL, -- refers to products
  attr_type TEXT NOT NULL,
  group_id INTEGER,
  item_id INTEGER,
  attr_id INTEGER,
  link_scope TEXT DEFAULT 'dish',
  link_target_id INTEGER, -- refers to products
  sort_order INTEGER DEFAULT 0,
  created_at TEXT DEFAULT (datetime('now','localtime')),
  sync_version INTEGER DEFAULT 0,
  is_deleted INTEGER NOT NULL DEFAULT 0
);
