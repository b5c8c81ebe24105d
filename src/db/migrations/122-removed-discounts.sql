CREATE TABLE IF NOT EXISTS potongan_dilepas (
  order_id TEXT NOT NULL,
  discount_id TEXT NOT NULL,
  dicatat_pada TEXT NOT NULL,
  PRIMARY KEY (order_id, discount_id)
);
