CREATE TABLE IF NOT EXISTS tolakan_baris (
  tabel TEXT NOT NULL,
  baris_id TEXT NOT NULL,
  gagal INTEGER NOT NULL DEFAULT 0,
  alasan TEXT,
  terakhir TEXT NOT NULL,
  PRIMARY KEY (tabel, baris_id)
);
CREATE INDEX IF NOT EXISTS idx_tolakan_menyerah ON tolakan_baris (tabel, gagal);
