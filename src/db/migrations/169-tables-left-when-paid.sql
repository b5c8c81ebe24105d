-- Another tablet may have moved the guests and taken their money before this one hears of either.
DROP TRIGGER IF EXISTS trg_nota_pindah_meja;
CREATE TRIGGER trg_nota_pindah_meja AFTER UPDATE OF table_id ON orders
WHEN OLD.table_id <> '' AND NEW.table_id IS NOT OLD.table_id AND OLD.status IN ('open', 'ready')
BEGIN
  INSERT OR IGNORE INTO meja_lama (order_id, table_id) VALUES (OLD.id, OLD.table_id);
END;
