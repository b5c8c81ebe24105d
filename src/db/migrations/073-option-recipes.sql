CREATE TABLE IF NOT EXISTS resep_tambahan (
  id TEXT PRIMARY KEY,
  modifier_option_id TEXT NOT NULL REFERENCES modifier_options(id),
  material_id TEXT NOT NULL REFERENCES inventory_materials(id),
  quantity REAL NOT NULL DEFAULT 0,
  qty_input REAL,
  satuan_input TEXT,
  synced_at TEXT,
  is_dirty INTEGER NOT NULL DEFAULT 0
);
CREATE INDEX IF NOT EXISTS idx_resep_tambahan_opsi ON resep_tambahan (modifier_option_id);
CREATE INDEX IF NOT EXISTS idx_resep_tambahan_bahan ON resep_tambahan (material_id);
ALTER TABLE modifier_options ADD COLUMN hpp_mode TEXT NOT NULL DEFAULT 'manual';
