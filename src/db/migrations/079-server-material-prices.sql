ALTER TABLE inventory_materials ADD COLUMN harga_efektif REAL;
ALTER TABLE inventory_materials ADD COLUMN asal_harga TEXT;
