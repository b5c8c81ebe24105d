ALTER TABLE order_items ADD COLUMN is_dirty INTEGER NOT NULL DEFAULT 0;
ALTER TABLE order_items ADD COLUMN synced_at TEXT;
ALTER TABLE order_item_modifiers ADD COLUMN is_dirty INTEGER NOT NULL DEFAULT 0;
ALTER TABLE order_item_modifiers ADD COLUMN synced_at TEXT;
ALTER TABLE order_discounts ADD COLUMN is_dirty INTEGER NOT NULL DEFAULT 0;
ALTER TABLE order_discounts ADD COLUMN synced_at TEXT;
ALTER TABLE purchase_order_items ADD COLUMN is_dirty INTEGER NOT NULL DEFAULT 0;
ALTER TABLE purchase_order_items ADD COLUMN synced_at TEXT;
ALTER TABLE voucher_usages ADD COLUMN synced_at TEXT;
