ALTER TABLE dining_rooms ADD COLUMN synced_at TEXT;
ALTER TABLE dining_rooms ADD COLUMN is_dirty INTEGER DEFAULT 0;
ALTER TABLE dining_tables ADD COLUMN synced_at TEXT;
ALTER TABLE dining_tables ADD COLUMN is_dirty INTEGER DEFAULT 0;
