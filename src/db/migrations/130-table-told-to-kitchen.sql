-- The table at which the kitchen last heard that the order's guests sit; '' for none.
ALTER TABLE kot_nota ADD COLUMN meja TEXT;
