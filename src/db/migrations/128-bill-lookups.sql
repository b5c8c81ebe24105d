-- A bill and a shift read only what is theirs, whatever lies behind them.
CREATE INDEX IF NOT EXISTS idx_order_item_modifiers_item ON order_item_modifiers (order_item_id);
CREATE INDEX IF NOT EXISTS idx_order_discounts_order ON order_discounts (order_id);
CREATE INDEX IF NOT EXISTS idx_order_discounts_item ON order_discounts (order_item_id) WHERE order_item_id IS NOT NULL;
CREATE INDEX IF NOT EXISTS idx_orders_shift ON orders (shift_id);
CREATE INDEX IF NOT EXISTS idx_receivables_order ON receivables (order_id) WHERE order_id IS NOT NULL;
CREATE INDEX IF NOT EXISTS idx_loyalty_point_logs_order ON loyalty_point_logs (order_id);
