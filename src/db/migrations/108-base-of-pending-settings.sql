ALTER TABLE outlets ADD COLUMN kolom_dasar TEXT;
