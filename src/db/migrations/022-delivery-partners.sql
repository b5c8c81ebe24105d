CREATE TABLE IF NOT EXISTS delivery_partners (
  id TEXT PRIMARY KEY,
  outlet_id TEXT NOT NULL,
  name TEXT NOT NULL,
  phone TEXT,
  commission_pct REAL DEFAULT 0,
  is_active INTEGER DEFAULT 1,
  notes TEXT,
  created_at TEXT,
  updated_at TEXT,
  synced_at TEXT,
  is_dirty INTEGER DEFAULT 1
);
ALTER TABLE orders ADD COLUMN delivery_partner_id TEXT REFERENCES delivery_partners(id);
ALTER TABLE orders ADD COLUMN delivery_fee REAL DEFAULT 0;
CREATE INDEX IF NOT EXISTS idx_orders_delivery_partner ON orders (delivery_partner_id);
