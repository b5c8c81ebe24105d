-- How much of a line has come out of this device's printers, so that a ticket carries only changes.
CREATE TABLE IF NOT EXISTS kot_tercetak (
  order_item_id TEXT NOT NULL,
  tujuan TEXT NOT NULL,
  order_id TEXT NOT NULL,
  nama TEXT NOT NULL,
  qty INTEGER NOT NULL DEFAULT 0,
  tanda TEXT NOT NULL DEFAULT '',
  updated_at TEXT,
  PRIMARY KEY (order_item_id, tujuan)
);
CREATE TABLE IF NOT EXISTS kot_nota (
  order_id TEXT PRIMARY KEY,
  dibuat TEXT
);
CREATE INDEX IF NOT EXISTS idx_kot_tercetak_order ON kot_tercetak (order_id);
ALTER TABLE shifts ADD COLUMN pesanan_diwariskan TEXT;
ALTER TABLE outlets ADD COLUMN waris_wajib_atasan INTEGER NOT NULL DEFAULT 0;
