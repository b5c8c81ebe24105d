ALTER TABLE outlets ADD COLUMN receipt_business_name TEXT;
ALTER TABLE outlets ADD COLUMN receipt_tagline TEXT;
ALTER TABLE outlets ADD COLUMN receipt_logo_path TEXT;
ALTER TABLE outlets ADD COLUMN receipt_logo_bitmap_path TEXT;
ALTER TABLE outlets ADD COLUMN receipt_logo_enabled INTEGER DEFAULT 0;
ALTER TABLE outlets ADD COLUMN receipt_instagram TEXT;
ALTER TABLE outlets ADD COLUMN receipt_website TEXT;
ALTER TABLE outlets ADD COLUMN receipt_npwp TEXT;
ALTER TABLE outlets ADD COLUMN receipt_title TEXT DEFAULT 'NOTA PEMBAYARAN';
ALTER TABLE outlets ADD COLUMN receipt_show_rounding INTEGER DEFAULT 1;
ALTER TABLE outlets ADD COLUMN receipt_show_cashier INTEGER DEFAULT 1;
ALTER TABLE outlets ADD COLUMN receipt_show_table INTEGER DEFAULT 1;
ALTER TABLE outlets ADD COLUMN receipt_show_order_number INTEGER DEFAULT 1;
CREATE TABLE IF NOT EXISTS printer_configs (
  type TEXT PRIMARY KEY,
  device_id TEXT NOT NULL,
  device_name TEXT,
  width_mm INTEGER DEFAULT 58,
  enable_auto_cut INTEGER DEFAULT 1,
  chunk_send INTEGER DEFAULT 1,
  created_at TEXT,
  updated_at TEXT
);
CREATE TABLE IF NOT EXISTS category_printer_map (
  category_id TEXT PRIMARY KEY REFERENCES menu_categories(id),
  printer_type TEXT NOT NULL DEFAULT 'none'
);
