-- Orders refunded under the old rule: the central server may still send some.
-- A shift or user that is no longer here must not stop the start. Whoever has a refund already, or two halves, needs none.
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
FROM orders WHERE status = 'refunded' AND NOT EXISTS (SELECT 1 FROM refunds WHERE order_id = orders.id);
UPDATE orders SET refunded_at = COALESCE(voided_at, updated_at, created_at), status = 'paid'
WHERE status = 'refunded';
