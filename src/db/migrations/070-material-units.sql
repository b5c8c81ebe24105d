ALTER TABLE item_recipes ADD COLUMN qty_input REAL;
ALTER TABLE item_recipes ADD COLUMN satuan_input TEXT;
CREATE TABLE IF NOT EXISTS satuan_konversi (
  id TEXT PRIMARY KEY,
  material_id TEXT NOT NULL REFERENCES inventory_materials(id) ON DELETE CASCADE,
  nama TEXT NOT NULL,
  faktor REAL NOT NULL,
  is_active INTEGER NOT NULL DEFAULT 1,
  synced_at TEXT,
  is_dirty INTEGER NOT NULL DEFAULT 0
);
CREATE INDEX IF NOT EXISTS idx_satuan_konversi_bahan ON satuan_konversi (material_id);
