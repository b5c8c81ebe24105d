-- Without a connection, a phone number is looked up among the orders that carry a personal code.
CREATE INDEX IF NOT EXISTS idx_orders_pelanggan ON orders (substr(customer_phone, -8)) WHERE pelanggan_kode <> '';
