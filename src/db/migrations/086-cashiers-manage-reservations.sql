ALTER TABLE outlets ADD COLUMN kasir_kelola_reservasi INTEGER NOT NULL DEFAULT 0;
