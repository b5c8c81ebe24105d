ALTER TABLE orders ADD COLUMN tagihan_tamu_id TEXT;
ALTER TABLE orders ADD COLUMN tagihan_kode TEXT;
ALTER TABLE orders ADD COLUMN tagihan_rahasia TEXT;
ALTER TABLE orders ADD COLUMN tagihan_jalur TEXT;
CREATE INDEX IF NOT EXISTS ix_orders_tagihan_tamu ON orders (tagihan_tamu_id);
