ALTER TABLE order_items ADD COLUMN created_at TEXT;
ALTER TABLE order_items ADD COLUMN jumlah_dibuat REAL NOT NULL DEFAULT 0;
ALTER TABLE order_items ADD COLUMN jumlah_diantar REAL NOT NULL DEFAULT 0;
-- Finds the few lines without a time without reading every line ever sold.
CREATE INDEX IF NOT EXISTS idx_order_items_tanpa_waktu ON order_items (order_id) WHERE created_at IS NULL;
UPDATE order_items SET created_at = (SELECT orders.created_at FROM orders WHERE orders.id = order_id)
WHERE created_at IS NULL
  AND EXISTS (SELECT 1 FROM orders WHERE orders.id = order_id AND orders.created_at IS NOT NULL);
