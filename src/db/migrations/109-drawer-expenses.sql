ALTER TABLE expenses ADD COLUMN approved_by TEXT;
ALTER TABLE expenses ADD COLUMN foto_lokal TEXT;
ALTER TABLE expenses ADD COLUMN foto_url TEXT;
ALTER TABLE expenses ADD COLUMN akun_kas_id TEXT;
