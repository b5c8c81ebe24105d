ALTER TABLE laci_terbuka_pusat ADD COLUMN user_id TEXT;
ALTER TABLE laci_terbuka_pusat ADD COLUMN device_name TEXT;
ALTER TABLE outlets ADD COLUMN riwayat_per_shift INTEGER NOT NULL DEFAULT 0;
