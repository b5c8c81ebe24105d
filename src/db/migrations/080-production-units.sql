ALTER TABLE production_items ADD COLUMN qty_input REAL;
ALTER TABLE production_items ADD COLUMN satuan_input TEXT;
