-- Guests whom another tablet has shown to another table sit there since their reservation says so.
CREATE TRIGGER IF NOT EXISTS trg_tamu_pindah_meja AFTER UPDATE OF table_id ON dining_reservations
WHEN NEW.table_id IS NOT OLD.table_id
BEGIN
  DELETE FROM tamu_duduk WHERE reservation_id = OLD.id;
END;
