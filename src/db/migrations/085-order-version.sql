-- A push clears the dirty mark only where this still is the version it sent, so that what the cashier
-- saved meanwhile isn't taken for sent.
ALTER TABLE orders ADD COLUMN versi_lokal INTEGER NOT NULL DEFAULT 0;
CREATE TRIGGER IF NOT EXISTS trg_orders_versi_lokal AFTER UPDATE ON orders
WHEN NEW.is_dirty = 1 AND NEW.versi_lokal IS OLD.versi_lokal
BEGIN
  UPDATE orders SET versi_lokal = COALESCE(OLD.versi_lokal, 0) + 1 WHERE id = NEW.id;
END;
