CREATE TABLE IF NOT EXISTS gambar_antrian (
  id TEXT PRIMARY KEY,
  aksi TEXT NOT NULL,
  item_id TEXT NOT NULL,
  gambar_id TEXT NOT NULL,
  dibuat_pada TEXT NOT NULL,
  percobaan INTEGER NOT NULL DEFAULT 0
);
CREATE UNIQUE INDEX IF NOT EXISTS idx_gambar_antrian_niat ON gambar_antrian (aksi, gambar_id);
