-- A tablet that joins its business after years has all of them to send. With each portion it asks how much still waits:
-- this tells without a look at the orders themselves.
CREATE INDEX IF NOT EXISTS idx_orders_kotor ON orders (outlet_id, status, push_gagal, synced_at, updated_at, created_at, is_dirty) WHERE is_dirty = 1;
-- And this counts the movements, and leads from one to the next. The sum hides it from whoever asks for those of one material: SQLite
-- would look through all of them.
CREATE INDEX IF NOT EXISTS idx_stock_mutations_urut_kotor ON stock_mutations (is_dirty + 0) WHERE is_dirty = 1;
-- Of all these, it took by far the longest to build at the first start after an update, and nothing needs it.
DROP INDEX IF EXISTS idx_stock_mutations_outlet_kotor;
-- All of it comes back. Portions of a dish that was divided are looked for on the bills that still wait.
CREATE INDEX IF NOT EXISTS idx_tarikan_datang_baris ON tarikan_datang (baris) WHERE induk IS NOT NULL;
