-- What a purchase brought, and what a member has earned, is found without reading that of all others.
CREATE INDEX IF NOT EXISTS idx_purchase_order_items_pembelian ON purchase_order_items (purchase_order_id);
CREATE INDEX IF NOT EXISTS idx_stock_mutations_pembelian ON stock_mutations (purchase_order_id) WHERE purchase_order_id IS NOT NULL;
CREATE INDEX IF NOT EXISTS idx_loyalty_point_logs_member ON loyalty_point_logs (member_id);
