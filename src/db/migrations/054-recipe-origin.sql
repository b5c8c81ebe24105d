ALTER TABLE item_recipes ADD COLUMN synced_at TEXT;
ALTER TABLE item_recipes ADD COLUMN is_dirty INTEGER DEFAULT 0;
