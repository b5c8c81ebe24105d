ALTER TABLE productions ADD COLUMN voided_at TEXT;
ALTER TABLE productions ADD COLUMN voided_by TEXT;
ALTER TABLE productions ADD COLUMN void_reason TEXT;
ALTER TABLE inventory_materials ADD COLUMN dikenal_pusat INTEGER NOT NULL DEFAULT 0;
