-- The next order number of a day is looked up at every sale.
CREATE INDEX IF NOT EXISTS idx_orders_local_order_number ON orders (local_order_number);
