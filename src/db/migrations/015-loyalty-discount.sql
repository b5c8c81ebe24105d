ALTER TABLE orders ADD COLUMN loyalty_discount_amount REAL DEFAULT 0;
ALTER TABLE orders ADD COLUMN loyalty_member_id TEXT REFERENCES loyalty_members(id);
