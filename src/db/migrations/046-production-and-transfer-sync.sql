ALTER TABLE production_items ADD COLUMN synced_at TEXT;
ALTER TABLE production_items ADD COLUMN is_dirty INTEGER NOT NULL DEFAULT 0;
ALTER TABLE stock_transfer_items ADD COLUMN synced_at TEXT;
ALTER TABLE stock_transfer_items ADD COLUMN is_dirty INTEGER NOT NULL DEFAULT 0;
