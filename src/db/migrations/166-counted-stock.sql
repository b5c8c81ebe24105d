-- When this tablet last counted a material. What another tablet had moved before, and told only later, was counted, too.
CREATE TABLE IF NOT EXISTS hitungan_stok (
  id TEXT PRIMARY KEY,
  outlet_id TEXT NOT NULL,
  material_id TEXT NOT NULL,
  pada TEXT NOT NULL,
  oleh TEXT,
  UNIQUE (outlet_id, material_id)
);
