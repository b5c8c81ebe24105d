ALTER TABLE order_items ADD COLUMN variant_name TEXT;
