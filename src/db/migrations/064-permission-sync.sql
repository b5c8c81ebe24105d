ALTER TABLE user_permissions ADD COLUMN synced_at TEXT;
ALTER TABLE user_permissions ADD COLUMN is_dirty INTEGER NOT NULL DEFAULT 0;
