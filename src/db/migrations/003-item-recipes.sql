CREATE TABLE IF NOT EXISTS item_recipes (
  id TEXT PRIMARY KEY,
  item_id TEXT NOT NULL REFERENCES menu_items(id) ON DELETE CASCADE,
  material_id TEXT NOT NULL REFERENCES inventory_materials(id) ON DELETE CASCADE,
  quantity REAL NOT NULL CHECK (quantity > 0),
  unit TEXT NOT NULL DEFAULT '',
  outlet_id TEXT NOT NULL DEFAULT '',
  created_at TEXT NOT NULL DEFAULT (datetime('now')),
  updated_at TEXT NOT NULL DEFAULT (datetime('now')),
  UNIQUE (item_id, material_id)
);
CREATE INDEX IF NOT EXISTS idx_item_recipes_item_id ON item_recipes (item_id);
CREATE INDEX IF NOT EXISTS idx_item_recipes_material_id ON item_recipes (material_id);
-- What caused a movement: an order's deduction is found again by it when the order is undone.
ALTER TABLE stock_mutations ADD COLUMN reference_id TEXT;
ALTER TABLE stock_mutations ADD COLUMN reference_type TEXT;
CREATE INDEX IF NOT EXISTS idx_stock_mutations_reference_id ON stock_mutations (reference_id);
