CREATE TABLE IF NOT EXISTS teknisi (
  id TEXT PRIMARY KEY,
  name TEXT NOT NULL,
  phone TEXT,
  is_active INTEGER NOT NULL DEFAULT 1,
  created_at TEXT,
  updated_at TEXT,
  synced_at TEXT,
  is_dirty INTEGER NOT NULL DEFAULT 0
);
ALTER TABLE order_items ADD COLUMN teknisi_id TEXT;
