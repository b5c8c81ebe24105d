ALTER TABLE orders ADD COLUMN tax_type_snapshot TEXT;
ALTER TABLE orders ADD COLUMN tax_rate_snapshot REAL;
ALTER TABLE orders ADD COLUMN service_charge_rate_snapshot REAL;
ALTER TABLE orders ADD COLUMN price_mode_snapshot TEXT;
