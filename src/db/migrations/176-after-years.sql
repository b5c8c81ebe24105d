-- What a tablet asks at each ticket, drawer and screen reads what it is about, and not all years.
CREATE INDEX IF NOT EXISTS idx_kot_tercetak_kiriman ON kot_tercetak (kiriman) WHERE kiriman IS NOT NULL;
CREATE INDEX IF NOT EXISTS idx_cash_mutations_shift ON cash_mutations (shift_id);
CREATE INDEX IF NOT EXISTS idx_shifts_outlet ON shifts (outlet_id, status, closed_at);
-- Nearly all movements are sales, which are found by their time.
CREATE INDEX IF NOT EXISTS idx_stock_mutations_jenis ON stock_mutations (type, created_at) WHERE type <> 'order_deduct';
CREATE INDEX IF NOT EXISTS idx_attendances_terbuka ON attendances (user_id) WHERE clock_out IS NULL;
-- The log is read by its time and by what it is about. Each entry was written into these, too.
DROP INDEX IF EXISTS idx_audit_category;
DROP INDEX IF EXISTS idx_audit_log_shift;
