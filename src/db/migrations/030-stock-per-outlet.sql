ALTER TABLE outlet_stocks ADD COLUMN outlet_id TEXT;
ALTER TABLE stock_mutations ADD COLUMN outlet_id TEXT;
-- Stock recorded before outlets were told apart belongs to the main outlet. Rows that then stand for
-- the same material are added up (40 and 30 are 70 in the store room), all in one step: stopped
-- between adding and deleting, the next start would count them again.
-- @atomic
UPDATE outlet_stocks SET quantity = (
  SELECT SUM(COALESCE(twin.quantity, 0)) FROM outlet_stocks AS twin
  WHERE twin.material_id IS outlet_stocks.material_id
    AND COALESCE(twin.outlet_id, (SELECT id FROM outlets ORDER BY created_at, id LIMIT 1), '') = COALESCE(outlet_stocks.outlet_id, (SELECT id FROM outlets ORDER BY created_at, id LIMIT 1), '')
)
WHERE rowid IN (SELECT MIN(rowid) FROM outlet_stocks GROUP BY material_id, COALESCE(outlet_id, (SELECT id FROM outlets ORDER BY created_at, id LIMIT 1), '') HAVING COUNT(*) > 1);
DELETE FROM outlet_stocks
WHERE rowid NOT IN (SELECT MIN(rowid) FROM outlet_stocks GROUP BY material_id, COALESCE(outlet_id, (SELECT id FROM outlets ORDER BY created_at, id LIMIT 1), ''));
UPDATE outlet_stocks SET outlet_id = (SELECT id FROM outlets ORDER BY created_at, id LIMIT 1)
WHERE outlet_id IS NULL AND EXISTS (SELECT 1 FROM outlets);
-- @end
CREATE UNIQUE INDEX IF NOT EXISTS idx_outlet_stocks_unique ON outlet_stocks (outlet_id, material_id);
CREATE INDEX IF NOT EXISTS idx_stock_mutations_outlet ON stock_mutations (outlet_id, material_id);
UPDATE stock_mutations SET outlet_id = (SELECT id FROM outlets ORDER BY created_at, id LIMIT 1)
WHERE outlet_id IS NULL AND EXISTS (SELECT 1 FROM outlets);
CREATE TABLE IF NOT EXISTS stock_transfers (
  id TEXT PRIMARY KEY,
  from_outlet_id TEXT NOT NULL,
  to_outlet_id TEXT NOT NULL,
  transfer_date TEXT NOT NULL,
  notes TEXT,
  total_value REAL DEFAULT 0,
  created_by TEXT REFERENCES users(id),
  created_at TEXT,
  synced_at TEXT,
  is_dirty INTEGER NOT NULL DEFAULT 1
);
CREATE TABLE IF NOT EXISTS stock_transfer_items (
  id TEXT PRIMARY KEY,
  transfer_id TEXT NOT NULL REFERENCES stock_transfers(id),
  material_id TEXT NOT NULL REFERENCES inventory_materials(id),
  quantity REAL NOT NULL,
  unit_cost REAL NOT NULL DEFAULT 0,
  subtotal REAL NOT NULL DEFAULT 0
);
CREATE INDEX IF NOT EXISTS idx_transfer_items_transfer ON stock_transfer_items (transfer_id);
CREATE INDEX IF NOT EXISTS idx_stock_transfers_date ON stock_transfers (transfer_date);
ALTER TABLE outlets ADD COLUMN is_active INTEGER NOT NULL DEFAULT 1;
