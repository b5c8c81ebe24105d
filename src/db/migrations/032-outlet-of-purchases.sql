ALTER TABLE purchase_orders ADD COLUMN outlet_id TEXT REFERENCES outlets(id);
CREATE INDEX IF NOT EXISTS idx_purchase_orders_outlet ON purchase_orders (outlet_id);
UPDATE purchase_orders SET outlet_id = (SELECT id FROM outlets ORDER BY created_at, id LIMIT 1)
WHERE outlet_id IS NULL AND EXISTS (SELECT 1 FROM outlets);
