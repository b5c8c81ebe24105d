ALTER TABLE dining_reservations ADD COLUMN sumber TEXT DEFAULT 'kasir';
ALTER TABLE dining_reservations ADD COLUMN lama_makan_menit INTEGER;
ALTER TABLE dining_reservations ADD COLUMN batas_batal_jam INTEGER;
ALTER TABLE dining_reservations ADD COLUMN dp_minta_kembali INTEGER DEFAULT 0;
ALTER TABLE dining_reservations ADD COLUMN ubah_jadwal_kali INTEGER DEFAULT 0;
ALTER TABLE dining_reservations ADD COLUMN bentrok_online TEXT;
