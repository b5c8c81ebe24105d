-- Quantity columns stay INTEGER: SQLite keeps 2.5 in them unchanged.
ALTER TABLE menu_items ADD COLUMN jual_pecahan INTEGER NOT NULL DEFAULT 0;
ALTER TABLE menu_items ADD COLUMN satuan_jual TEXT;
ALTER TABLE order_items ADD COLUMN satuan TEXT;
ALTER TABLE reservasi_barang ADD COLUMN satuan TEXT;
