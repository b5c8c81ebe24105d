ALTER TABLE outlets ADD COLUMN cetak_label INTEGER DEFAULT 0;
ALTER TABLE printer_configs ADD COLUMN label_bahasa TEXT;
ALTER TABLE printer_configs ADD COLUMN label_lebar_mm INTEGER;
ALTER TABLE printer_configs ADD COLUMN label_tinggi_mm INTEGER;
ALTER TABLE printer_configs ADD COLUMN label_celah_mm REAL;
ALTER TABLE printer_configs ADD COLUMN label_dpi INTEGER;
CREATE TABLE IF NOT EXISTS category_label_map (
  category_id TEXT PRIMARY KEY,
  pakai INTEGER NOT NULL DEFAULT 0
);
