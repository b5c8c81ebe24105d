CREATE TABLE IF NOT EXISTS resep_varian (
  id TEXT PRIMARY KEY,
  variant_id TEXT NOT NULL REFERENCES item_variants(id),
  item_id TEXT NOT NULL REFERENCES menu_items(id),
  material_id TEXT NOT NULL REFERENCES inventory_materials(id),
  quantity REAL NOT NULL DEFAULT 0,
  unit TEXT NOT NULL DEFAULT '',
  qty_input REAL,
  satuan_input TEXT,
  synced_at TEXT,
  is_dirty INTEGER NOT NULL DEFAULT 0,
  UNIQUE (variant_id, material_id)
);
CREATE INDEX IF NOT EXISTS idx_resep_varian_varian ON resep_varian (variant_id);
CREATE INDEX IF NOT EXISTS idx_resep_varian_bahan ON resep_varian (material_id);
