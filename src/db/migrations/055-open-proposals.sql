-- Master data that this tablet has proposed and the owner has not decided on.
CREATE TABLE IF NOT EXISTS usulan_tertunda (
  tabel TEXT NOT NULL,
  baris_id TEXT NOT NULL,
  dikirim_pada TEXT,
  PRIMARY KEY (tabel, baris_id)
);
