-- Set: a discount of that line. NULL: one of the whole order.
ALTER TABLE order_discounts ADD COLUMN order_item_id TEXT REFERENCES order_items(id);
