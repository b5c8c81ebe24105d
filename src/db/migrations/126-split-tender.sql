CREATE TABLE IF NOT EXISTS order_payments (
  id TEXT PRIMARY KEY,
  order_id TEXT NOT NULL,
  urutan INTEGER NOT NULL,
  metode TEXT NOT NULL,
  payment_method_id TEXT,
  jumlah REAL NOT NULL,
  diterima REAL NOT NULL DEFAULT 0,
  kembalian REAL NOT NULL DEFAULT 0,
  bagian_ke INTEGER,
  bagian_dari INTEGER,
  bukti TEXT,
  created_at TEXT
);
CREATE UNIQUE INDEX IF NOT EXISTS idx_order_payments_urutan ON order_payments (order_id, urutan);
ALTER TABLE orders ADD COLUMN pembayaran TEXT;
