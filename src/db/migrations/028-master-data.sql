CREATE TABLE IF NOT EXISTS payment_methods (
  id TEXT PRIMARY KEY,
  outlet_id TEXT,
  name TEXT NOT NULL,
  settlement_type TEXT NOT NULL,
  is_active INTEGER NOT NULL DEFAULT 1,
  sort_order INTEGER NOT NULL DEFAULT 0,
  created_at TEXT,
  synced_at TEXT,
  is_dirty INTEGER NOT NULL DEFAULT 1
);
CREATE INDEX IF NOT EXISTS idx_payment_methods_type ON payment_methods (settlement_type);
ALTER TABLE orders ADD COLUMN payment_method_id TEXT REFERENCES payment_methods(id);
CREATE TABLE IF NOT EXISTS cash_denominations (
  id TEXT PRIMARY KEY,
  value REAL NOT NULL,
  is_active INTEGER NOT NULL DEFAULT 1,
  sort_order INTEGER NOT NULL DEFAULT 0,
  is_dirty INTEGER NOT NULL DEFAULT 1
);
CREATE TABLE IF NOT EXISTS kitchens (
  id TEXT PRIMARY KEY,
  outlet_id TEXT,
  name TEXT NOT NULL,
  is_active INTEGER NOT NULL DEFAULT 1,
  sort_order INTEGER NOT NULL DEFAULT 0,
  created_at TEXT,
  synced_at TEXT,
  is_dirty INTEGER NOT NULL DEFAULT 1
);
ALTER TABLE menu_items ADD COLUMN kitchen_id TEXT REFERENCES kitchens(id);
