ALTER TABLE loyalty_programs ADD COLUMN synced_at TEXT;
ALTER TABLE loyalty_programs ADD COLUMN is_dirty INTEGER NOT NULL DEFAULT 0;
ALTER TABLE loyalty_tiers ADD COLUMN synced_at TEXT;
ALTER TABLE loyalty_tiers ADD COLUMN is_dirty INTEGER NOT NULL DEFAULT 0;
ALTER TABLE loyalty_members ADD COLUMN synced_at TEXT;
ALTER TABLE loyalty_members ADD COLUMN is_dirty INTEGER NOT NULL DEFAULT 0;
ALTER TABLE loyalty_point_logs ADD COLUMN synced_at TEXT;
ALTER TABLE loyalty_point_logs ADD COLUMN is_dirty INTEGER NOT NULL DEFAULT 0;
ALTER TABLE loyalty_birthday_claims ADD COLUMN synced_at TEXT;
ALTER TABLE loyalty_birthday_claims ADD COLUMN is_dirty INTEGER NOT NULL DEFAULT 0;
-- Nearly always empty: without it, every start would read all points that were ever given.
CREATE INDEX IF NOT EXISTS idx_loyalty_point_logs_unmarked ON loyalty_point_logs (id)
WHERE synced_at IS NULL AND is_dirty = 0;
-- What was collected before loyalty was synced travels with the first push.
UPDATE loyalty_members SET is_dirty = 1 WHERE synced_at IS NULL AND is_dirty = 0;
UPDATE loyalty_point_logs SET is_dirty = 1 WHERE synced_at IS NULL AND is_dirty = 0;
UPDATE loyalty_birthday_claims SET is_dirty = 1 WHERE synced_at IS NULL AND is_dirty = 0;
