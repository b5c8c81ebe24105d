-- Tablets' clocks differ. Whoever changes an order that he has seen must not seem to have done so before it was so:
-- the central server would take his copy for an old one.
CREATE TRIGGER IF NOT EXISTS trg_orders_waktu_maju AFTER UPDATE ON orders
WHEN NEW.is_dirty = 1 AND NEW.updated_at < OLD.updated_at
BEGIN
  UPDATE orders SET updated_at = strftime('%Y-%m-%dT%H:%M:%fZ', OLD.updated_at, '+0.001 seconds') WHERE id = NEW.id;
END;

-- Every run asks what there is to send, however much lies behind it.
CREATE INDEX IF NOT EXISTS idx_stock_mutations_kotor ON stock_mutations (material_id) WHERE is_dirty = 1;
CREATE INDEX IF NOT EXISTS idx_audit_log_kotor ON audit_log (is_dirty) WHERE is_dirty = 1;
CREATE INDEX IF NOT EXISTS idx_order_items_kotor ON order_items (order_id) WHERE is_dirty = 1;
CREATE INDEX IF NOT EXISTS idx_cash_mutations_kotor ON cash_mutations (shift_id) WHERE is_dirty = 1;
CREATE INDEX IF NOT EXISTS idx_loyalty_point_logs_kotor ON loyalty_point_logs (member_id) WHERE is_dirty = 1;
CREATE INDEX IF NOT EXISTS idx_voucher_usages_kotor ON voucher_usages (is_dirty) WHERE is_dirty = 1;
CREATE INDEX IF NOT EXISTS idx_receivable_payments_kotor ON receivable_payments (receivable_id) WHERE is_dirty = 1;
CREATE INDEX IF NOT EXISTS idx_refunds_kotor ON refunds (order_id) WHERE is_dirty = 1;
CREATE INDEX IF NOT EXISTS idx_expenses_kotor ON expenses (is_dirty) WHERE is_dirty = 1;
CREATE INDEX IF NOT EXISTS idx_attendances_kotor ON attendances (is_dirty) WHERE is_dirty = 1;
CREATE INDEX IF NOT EXISTS idx_customers_kotor ON customers (is_dirty) WHERE is_dirty = 1;
CREATE INDEX IF NOT EXISTS idx_loyalty_members_kotor ON loyalty_members (is_dirty) WHERE is_dirty = 1;
CREATE INDEX IF NOT EXISTS idx_receivables_kotor ON receivables (is_dirty) WHERE is_dirty = 1;
CREATE INDEX IF NOT EXISTS idx_order_discounts_kotor ON order_discounts (is_dirty) WHERE is_dirty = 1;
CREATE INDEX IF NOT EXISTS idx_order_item_components_kotor ON order_item_components (is_dirty) WHERE is_dirty = 1;
CREATE INDEX IF NOT EXISTS idx_expenses_foto_lokal ON expenses (outlet_id) WHERE foto_lokal <> '';
