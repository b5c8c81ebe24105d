ALTER TABLE orders ADD COLUMN pelanggan_kode TEXT;
ALTER TABLE orders ADD COLUMN pelanggan_nama TEXT;
