ALTER TABLE order_items ADD COLUMN added_by_promo TEXT;
