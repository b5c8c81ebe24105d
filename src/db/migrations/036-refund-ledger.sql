-- A sale is never taken back: a refund is an event of its own, on its own day and in its own shift.
CREATE TABLE IF NOT EXISTS refunds (
  id TEXT PRIMARY KEY,
  order_id TEXT NOT NULL REFERENCES orders(id),
  outlet_id TEXT NOT NULL,
  shift_id TEXT REFERENCES shifts(id),
  refund_at TEXT NOT NULL,
  method TEXT NOT NULL,
  amount REAL NOT NULL,
  tip_amount REAL NOT NULL DEFAULT 0,
  tax_amount REAL NOT NULL DEFAULT 0,
  delivery_fee REAL NOT NULL DEFAULT 0,
  service_charge_amount REAL NOT NULL DEFAULT 0,
  reason TEXT,
  approved_by TEXT REFERENCES users(id),
  created_by TEXT REFERENCES users(id),
  cash_mutation_id TEXT,
  created_at TEXT NOT NULL,
  synced_at TEXT,
  is_dirty INTEGER NOT NULL DEFAULT 1
);
CREATE INDEX IF NOT EXISTS idx_refunds_shift ON refunds (shift_id);
CREATE INDEX IF NOT EXISTS idx_refunds_at ON refunds (refund_at);
ALTER TABLE orders ADD COLUMN refunded_at TEXT;
