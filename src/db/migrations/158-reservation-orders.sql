-- The lists of reservations and pre-orders ask for each one's bills.
CREATE INDEX IF NOT EXISTS idx_orders_reservasi ON orders (reservation_id) WHERE reservation_id IS NOT NULL;
