-- A local use marks the row dirty in the statement that counts it; the server's rows come clean.
-- Unlike a comparison of times, that holds within one millisecond too.
DROP TRIGGER IF EXISTS trg_voucher_capacity;
CREATE TRIGGER trg_voucher_capacity BEFORE UPDATE OF used_count ON vouchers
WHEN NEW.used_count > OLD.used_count
  AND NEW.is_dirty = 1
  AND (NEW.used_count > COALESCE(NEW.max_uses, 1) OR COALESCE(NEW.is_active, 1) = 0)
BEGIN
  SELECT RAISE(ABORT, 'Voucher sudah habis terpakai atau tidak aktif.');
END;
