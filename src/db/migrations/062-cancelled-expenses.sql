ALTER TABLE expenses ADD COLUMN cancelled_at TEXT;
