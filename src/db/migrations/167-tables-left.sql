-- Where the guests of an unpaid bill have sat before, on whichever tablet they were moved: the table may be booked for
-- them, of which this tablet hears later. It is never sent.
CREATE TABLE IF NOT EXISTS meja_lama (
  order_id TEXT NOT NULL,
  table_id TEXT NOT NULL,
  PRIMARY KEY (order_id, table_id)
);
CREATE TRIGGER IF NOT EXISTS trg_nota_pindah_meja AFTER UPDATE OF table_id ON orders
WHEN OLD.table_id <> '' AND NEW.table_id IS NOT OLD.table_id AND NEW.status IN ('open', 'ready')
BEGIN
  INSERT OR IGNORE INTO meja_lama (order_id, table_id) VALUES (OLD.id, OLD.table_id);
END;
