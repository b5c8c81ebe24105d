-- A tablet that joins its business after years has all of them to send. With each portion it asks how much still waits:
-- these tell without a look at the rows themselves.
CREATE INDEX IF NOT EXISTS idx_orders_kotor ON orders (outlet_id, status, push_gagal, synced_at, updated_at, created_at, is_dirty) WHERE is_dirty = 1;
CREATE INDEX IF NOT EXISTS idx_stock_mutations_outlet_kotor ON stock_mutations (material_id, outlet_id, is_dirty) WHERE is_dirty = 1;
DROP INDEX IF EXISTS idx_stock_mutations_kotor;
-- And this leads from one movement to the next. The sum hides it from whoever asks for those of one material: SQLite
-- would look through all of them.
CREATE INDEX IF NOT EXISTS idx_stock_mutations_urut_kotor ON stock_mutations (is_dirty + 0) WHERE is_dirty = 1;
-- All of it comes back. Portions of a dish that was divided are looked for on the bills that still wait.
CREATE INDEX IF NOT EXISTS idx_tarikan_datang_baris ON tarikan_datang (baris) WHERE induk IS NOT NULL;
