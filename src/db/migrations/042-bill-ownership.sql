-- A bill may be changed only on the device that holds it; NULL is a bill of this tablet, never sent.
ALTER TABLE orders ADD COLUMN owner_device_id TEXT;
CREATE INDEX IF NOT EXISTS idx_orders_owner ON orders (owner_device_id, status);
