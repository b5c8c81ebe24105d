-- Writing a member asks for their orders, and the server sends all members whenever one has changed.
CREATE INDEX IF NOT EXISTS idx_orders_member ON orders (loyalty_member_id, is_dirty) WHERE loyalty_member_id IS NOT NULL;
