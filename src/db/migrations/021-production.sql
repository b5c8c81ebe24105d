CREATE TABLE IF NOT EXISTS productions (
  id TEXT PRIMARY KEY,
  outlet_id TEXT NOT NULL,
  output_material_id TEXT NOT NULL REFERENCES inventory_materials(id),
  output_qty REAL NOT NULL,
  total_cost REAL DEFAULT 0,
  cost_per_unit REAL DEFAULT 0,
  production_date TEXT NOT NULL,
  notes TEXT,
  created_by TEXT REFERENCES users(id),
  created_at TEXT,
  updated_at TEXT,
  synced_at TEXT,
  is_dirty INTEGER DEFAULT 1
);
CREATE TABLE IF NOT EXISTS production_items (
  id TEXT PRIMARY KEY,
  production_id TEXT NOT NULL REFERENCES productions(id),
  material_id TEXT NOT NULL REFERENCES inventory_materials(id),
  quantity REAL NOT NULL,
  unit_cost REAL DEFAULT 0,
  subtotal REAL DEFAULT 0
);
CREATE INDEX IF NOT EXISTS idx_productions_outlet_date ON productions (outlet_id, production_date);
CREATE INDEX IF NOT EXISTS idx_production_items_ref ON production_items (production_id);
