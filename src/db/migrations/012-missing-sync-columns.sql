ALTER TABLE sync_log ADD COLUMN outlet_id TEXT;
-- The base against which local and server changes of stock are merged.
ALTER TABLE outlet_stocks ADD COLUMN last_synced_qty REAL;
ALTER TABLE voucher_usages ADD COLUMN is_dirty INTEGER NOT NULL DEFAULT 0;
