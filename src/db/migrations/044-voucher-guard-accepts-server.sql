-- What the server says about a voucher is accepted: it knows the uses of every till.
DROP TRIGGER IF EXISTS trg_voucher_capacity;
CREATE TRIGGER trg_voucher_capacity BEFORE UPDATE OF used_count ON vouchers
WHEN NEW.used_count > OLD.used_count
  AND NEW.synced_at IS OLD.synced_at
  AND (NEW.used_count > COALESCE(NEW.max_uses, 1) OR COALESCE(NEW.is_active, 1) = 0)
BEGIN
  SELECT RAISE(ABORT, 'Voucher sudah habis terpakai atau tidak aktif.');
END;
