ALTER TABLE refunds ADD COLUMN jenis TEXT NOT NULL DEFAULT 'penuh';
DROP INDEX IF EXISTS idx_refunds_order;
-- An older database may hold two full refunds of one order: the first stays, the others count as parts.
UPDATE refunds SET jenis = 'sebagian'
WHERE jenis = 'penuh'
  AND NOT EXISTS (SELECT 1 FROM sqlite_schema WHERE name = 'idx_refunds_order_penuh')
  AND rowid > (
    SELECT MIN(twin.rowid) FROM refunds AS twin
    WHERE twin.order_id = refunds.order_id AND twin.jenis = 'penuh'
  );
CREATE UNIQUE INDEX IF NOT EXISTS idx_refunds_order_penuh ON refunds (order_id) WHERE jenis = 'penuh';
CREATE INDEX IF NOT EXISTS idx_refunds_order_semua ON refunds (order_id);
CREATE TABLE IF NOT EXISTS refund_items (
  id TEXT PRIMARY KEY,
  refund_id TEXT NOT NULL REFERENCES refunds(id) ON DELETE CASCADE,
  order_item_id TEXT NOT NULL,
  quantity REAL NOT NULL,
  amount REAL NOT NULL DEFAULT 0,
  created_at TEXT,
  synced_at TEXT,
  is_dirty INTEGER NOT NULL DEFAULT 0
);
CREATE UNIQUE INDEX IF NOT EXISTS idx_refund_items_unik ON refund_items (refund_id, order_item_id);
CREATE INDEX IF NOT EXISTS idx_refund_items_baris ON refund_items (order_item_id);
