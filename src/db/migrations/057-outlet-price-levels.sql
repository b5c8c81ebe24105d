ALTER TABLE price_levels ADD COLUMN outlet_id TEXT REFERENCES outlets(id);
