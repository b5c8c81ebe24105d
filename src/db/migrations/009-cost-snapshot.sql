-- The cost at the moment of the sale, so that the profit of past days stays what it was.
ALTER TABLE order_items ADD COLUMN hpp_snapshot REAL DEFAULT NULL;
