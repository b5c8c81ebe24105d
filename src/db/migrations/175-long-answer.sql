-- An answer of the central server that is too long to be held: its rows wait here until they are taken in.
-- The one without a table is all the rest of it, and comes last.
CREATE TABLE IF NOT EXISTS tarikan_datang (
  nomor INTEGER PRIMARY KEY,
  tabel TEXT NOT NULL,
  baris TEXT,
  induk TEXT,
  isi TEXT NOT NULL
);
CREATE INDEX IF NOT EXISTS idx_tarikan_datang_tabel ON tarikan_datang (tabel);
CREATE INDEX IF NOT EXISTS idx_tarikan_datang_induk ON tarikan_datang (induk) WHERE induk IS NOT NULL;
