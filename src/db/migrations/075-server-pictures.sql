CREATE TABLE IF NOT EXISTS gambar_server (
  jalur_server TEXT PRIMARY KEY,
  jalur_lokal TEXT NOT NULL,
  ukuran INTEGER NOT NULL DEFAULT 0,
  diunduh_pada TEXT
);
