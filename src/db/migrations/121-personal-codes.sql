ALTER TABLE loyalty_members ADD COLUMN pelanggan_kode TEXT;
ALTER TABLE customers ADD COLUMN pelanggan_kode TEXT;
ALTER TABLE dining_reservations ADD COLUMN pelanggan_kode TEXT;
ALTER TABLE orders ADD COLUMN asal_publik INTEGER NOT NULL DEFAULT 0;
