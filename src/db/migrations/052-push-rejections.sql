ALTER TABLE orders ADD COLUMN push_gagal INTEGER NOT NULL DEFAULT 0;
ALTER TABLE orders ADD COLUMN push_alasan TEXT;
-- Scripts that run at every start look for the refused ones among all that a tablet offline for weeks hasn't sent.
CREATE INDEX IF NOT EXISTS idx_orders_push_gagal ON orders (is_dirty, push_gagal) WHERE push_gagal > 0;
