-- Two cashiers may redeem the last use at the same moment. Here every path meets the limit.
DELETE FROM voucher_usages
WHERE rowid NOT IN (SELECT MIN(rowid) FROM voucher_usages GROUP BY voucher_id, order_id);
CREATE UNIQUE INDEX IF NOT EXISTS idx_voucher_usages_unique ON voucher_usages (voucher_id, order_id);
DROP TRIGGER IF EXISTS trg_voucher_capacity;
CREATE TRIGGER trg_voucher_capacity BEFORE UPDATE OF used_count ON vouchers
WHEN NEW.used_count > OLD.used_count
  AND (NEW.used_count > COALESCE(NEW.max_uses, 1) OR COALESCE(NEW.is_active, 1) = 0)
BEGIN
  SELECT RAISE(ABORT, 'Voucher sudah habis terpakai atau tidak aktif.');
END;
