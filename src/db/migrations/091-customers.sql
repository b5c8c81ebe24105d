CREATE TABLE IF NOT EXISTS customers (
  id TEXT PRIMARY KEY,
  outlet_id TEXT NOT NULL,
  name TEXT NOT NULL,
  phone TEXT,
  address TEXT,
  notes TEXT,
  member_id TEXT,
  is_active INTEGER NOT NULL DEFAULT 1,
  created_by TEXT,
  created_at TEXT,
  updated_at TEXT,
  synced_at TEXT,
  is_dirty INTEGER NOT NULL DEFAULT 0
);
CREATE INDEX IF NOT EXISTS idx_customers_outlet ON customers (outlet_id, name);
ALTER TABLE orders ADD COLUMN customer_id TEXT;
ALTER TABLE receivables ADD COLUMN customer_id TEXT;
ALTER TABLE menu_items ADD COLUMN sku TEXT;
CREATE INDEX IF NOT EXISTS idx_menu_items_sku ON menu_items (sku);
ALTER TABLE outlets ADD COLUMN fitur_barcode INTEGER NOT NULL DEFAULT 0;
