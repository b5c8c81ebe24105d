ALTER TABLE order_items ADD COLUMN is_taxable INTEGER DEFAULT 1;
ALTER TABLE order_items ADD COLUMN is_service_charged INTEGER DEFAULT 1;
