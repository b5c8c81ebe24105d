ALTER TABLE backup_log ADD COLUMN direktori TEXT;
