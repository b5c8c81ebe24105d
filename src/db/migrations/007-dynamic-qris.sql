ALTER TABLE outlets ADD COLUMN qris_mode TEXT DEFAULT 'static';
ALTER TABLE outlets ADD COLUMN qris_nmid TEXT;
ALTER TABLE outlets ADD COLUMN qris_merchant_city TEXT;
