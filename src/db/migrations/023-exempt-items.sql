-- Only 0 exempts; everything sold before stays charged.
ALTER TABLE menu_items ADD COLUMN is_taxable INTEGER DEFAULT 1;
ALTER TABLE menu_items ADD COLUMN is_service_charged INTEGER DEFAULT 1;
