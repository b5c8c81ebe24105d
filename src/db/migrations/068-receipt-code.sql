ALTER TABLE orders ADD COLUMN struk_kode TEXT;
