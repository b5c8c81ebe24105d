CREATE TABLE IF NOT EXISTS arena_kupon_lokal (
  id TEXT PRIMARY KEY,
  undian_id TEXT NOT NULL,
  nomor TEXT NOT NULL UNIQUE,
  urutan INTEGER NOT NULL,
  order_id TEXT NOT NULL,
  status TEXT NOT NULL DEFAULT 'baru',
  pesan TEXT,
  dicetak INTEGER NOT NULL DEFAULT 0,
  dibuat_pada TEXT NOT NULL
);
CREATE INDEX IF NOT EXISTS ix_arena_kupon_lokal_order ON arena_kupon_lokal (order_id);
CREATE INDEX IF NOT EXISTS ix_arena_kupon_lokal_status ON arena_kupon_lokal (status);
CREATE TABLE IF NOT EXISTS arena_kupon_urutan (
  undian_id TEXT PRIMARY KEY,
  urutan INTEGER NOT NULL DEFAULT 0
);
