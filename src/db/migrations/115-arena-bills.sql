ALTER TABLE orders ADD COLUMN arena_sesi_id TEXT;
ALTER TABLE orders ADD COLUMN arena_meja TEXT;
