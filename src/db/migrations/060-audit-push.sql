ALTER TABLE audit_log ADD COLUMN synced_at TEXT;
ALTER TABLE audit_log ADD COLUMN is_dirty INTEGER NOT NULL DEFAULT 1;
-- Nearly always empty: without it, every start would read the whole log for the next line.
CREATE INDEX IF NOT EXISTS idx_audit_log_unmarked ON audit_log (id) WHERE synced_at IS NULL AND is_dirty <> 1;
UPDATE audit_log SET is_dirty = 1 WHERE synced_at IS NULL AND is_dirty <> 1;
