CREATE TABLE IF NOT EXISTS laci_terbuka_pusat (
  id TEXT PRIMARY KEY,
  outlet_id TEXT NOT NULL,
  device_id TEXT,
  opened_at TEXT NOT NULL
);
-- The drawer as the server names it: this tablet may not have that shift.
ALTER TABLE orders ADD COLUMN shift_id_asal TEXT;
CREATE INDEX IF NOT EXISTS idx_orders_shift_id_asal ON orders (shift_id_asal);
