ALTER TABLE outlets ADD COLUMN kolom_tertunda TEXT;
ALTER TABLE outlets ADD COLUMN qris_image_url TEXT;
