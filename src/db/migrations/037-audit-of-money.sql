ALTER TABLE audit_log ADD COLUMN shift_id TEXT;
ALTER TABLE audit_log ADD COLUMN device_code TEXT;
ALTER TABLE audit_log ADD COLUMN approved_by TEXT;
ALTER TABLE audit_log ADD COLUMN amount_before REAL;
ALTER TABLE audit_log ADD COLUMN amount_after REAL;
CREATE INDEX IF NOT EXISTS idx_audit_log_action ON audit_log (action);
