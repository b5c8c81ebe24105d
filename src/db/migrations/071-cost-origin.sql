ALTER TABLE menu_items ADD COLUMN hpp_mode TEXT NOT NULL DEFAULT 'manual';
