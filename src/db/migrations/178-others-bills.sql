-- Bills of which somebody has said here that they are others' than those of the guests of a reservation.
CREATE TABLE IF NOT EXISTS nota_tamu_lain (
  order_id TEXT NOT NULL,
  reservation_id TEXT NOT NULL,
  PRIMARY KEY (order_id, reservation_id)
);
-- When this tablet has seated guests, by the central server's clock: in their reservation, that may write when it heard.
CREATE TABLE IF NOT EXISTS tamu_duduk (
  reservation_id TEXT PRIMARY KEY,
  pada TEXT NOT NULL
);
-- Until now, an order beside seated guests was known by its place among all orders here.
INSERT OR IGNORE INTO nota_tamu_lain (order_id, reservation_id)
SELECT nota.id, pesan.id FROM app_settings
JOIN dining_reservations AS pesan ON pesan.id = substr(key, 12) AND pesan.status = 'seated'
JOIN orders AS nota ON nota.table_id = pesan.table_id AND nota.rowid <= CAST(value AS INTEGER)
  AND nota.created_at > pesan.reservation_date
WHERE key GLOB 'tamu_duduk:*';
DELETE FROM app_settings WHERE key GLOB 'tamu_duduk:*';
-- When a bill has left a table, by the central server's clock: whoever sat down there later is another.
ALTER TABLE meja_lama ADD COLUMN pada TEXT;
DROP TRIGGER IF EXISTS trg_nota_pindah_meja;
CREATE TRIGGER trg_nota_pindah_meja AFTER UPDATE OF table_id ON orders
WHEN OLD.table_id <> '' AND NEW.table_id IS NOT OLD.table_id AND OLD.status IN ('open', 'ready')
BEGIN
  INSERT OR IGNORE INTO meja_lama (order_id, table_id, pada) VALUES (OLD.id, OLD.table_id, NEW.updated_at);
END;
