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
-- Orders refunded under the old rule. A shift or user that is no longer here must not stop the start.
INSERT OR IGNORE INTO refunds (
  id, order_id, outlet_id, shift_id, refund_at, method, amount, tip_amount, tax_amount, delivery_fee,
  service_charge_amount, reason, approved_by, created_by, created_at, is_dirty
)
SELECT
  'migrated-' || id, id, outlet_id, (SELECT shifts.id FROM shifts WHERE shifts.id = orders.shift_id),
  COALESCE(voided_at, updated_at, created_at), COALESCE(payment_method, 'cash'), total,
  COALESCE(tip_amount, 0), COALESCE(tax_amount, 0), COALESCE(delivery_fee, 0),
  COALESCE(service_charge_amount, 0), COALESCE(void_reason, 'Refund (data lama, dipindahkan ke ledger)'),
  (SELECT users.id FROM users WHERE users.id = orders.voided_by),
  (SELECT users.id FROM users WHERE users.id = orders.voided_by),
  COALESCE(voided_at, updated_at, created_at), 1
FROM orders WHERE status = 'refunded';
UPDATE orders SET refunded_at = COALESCE(voided_at, updated_at, created_at), status = 'paid'
WHERE status = 'refunded';
