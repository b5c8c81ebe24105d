-- Each list of bills asks whose deposit they carry.
CREATE INDEX IF NOT EXISTS idx_reservasi_nota ON dining_reservations (order_id) WHERE order_id IS NOT NULL;
