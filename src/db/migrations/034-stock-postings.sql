-- Written with the order; the deduction follows, and is tried again until it is done.
CREATE TABLE IF NOT EXISTS inventory_postings (
  id TEXT PRIMARY KEY,
  order_id TEXT NOT NULL,
  outlet_id TEXT NOT NULL,
  kind TEXT NOT NULL,
  status TEXT NOT NULL DEFAULT 'pending',
  attempts INTEGER NOT NULL DEFAULT 0,
  last_error TEXT,
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL
);
CREATE UNIQUE INDEX IF NOT EXISTS idx_inventory_postings_unique ON inventory_postings (order_id, kind);
CREATE INDEX IF NOT EXISTS idx_inventory_postings_status ON inventory_postings (status);
