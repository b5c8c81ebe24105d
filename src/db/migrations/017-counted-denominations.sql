ALTER TABLE shifts ADD COLUMN closing_denominations TEXT;
