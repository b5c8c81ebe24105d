ALTER TABLE order_items ADD COLUMN ready_at TEXT;
