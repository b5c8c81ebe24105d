ALTER TABLE orders ADD COLUMN tip_amount REAL DEFAULT 0;
ALTER TABLE orders ADD COLUMN waiter_id TEXT REFERENCES users(id);
ALTER TABLE user_permissions ADD COLUMN can_take_order INTEGER NOT NULL DEFAULT 1;
ALTER TABLE user_permissions ADD COLUMN can_settle_payment INTEGER NOT NULL DEFAULT 1;
ALTER TABLE user_permissions ADD COLUMN can_view_own_tips INTEGER NOT NULL DEFAULT 0;
