ALTER TABLE menu_images ADD COLUMN jalur_server TEXT;
ALTER TABLE menu_images ADD COLUMN jalur_thumb TEXT;
ALTER TABLE menu_images ADD COLUMN is_dirty INTEGER NOT NULL DEFAULT 0;
ALTER TABLE menu_images ADD COLUMN synced_at TEXT;
UPDATE menu_images SET is_dirty = 1
WHERE local_path <> '' AND jalur_server IS NULL AND is_dirty = 0;
CREATE INDEX IF NOT EXISTS idx_menu_images_item ON menu_images (item_id);
CREATE INDEX IF NOT EXISTS idx_menu_images_kotor ON menu_images (is_dirty);
