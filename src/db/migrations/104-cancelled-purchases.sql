ALTER TABLE purchase_orders ADD COLUMN dibatalkan_pada TEXT;
ALTER TABLE purchase_orders ADD COLUMN alasan_batal TEXT;
ALTER TABLE purchase_orders ADD COLUMN pernah_dikirim INTEGER DEFAULT 0;
-- Nearly always empty: without it, every start would read all that was ever bought.
CREATE INDEX IF NOT EXISTS idx_purchase_order_items_pecahan ON purchase_order_items (purchase_order_id)
WHERE total_cost <> ROUND(total_cost);
-- The server refuses fractions of a rupiah. The purchases are marked first: afterwards nothing tells them.
UPDATE purchase_orders SET is_dirty = 1
WHERE id IN (SELECT purchase_order_id FROM purchase_order_items WHERE total_cost <> ROUND(total_cost));
UPDATE purchase_order_items SET total_cost = ROUND(total_cost) WHERE total_cost <> ROUND(total_cost);
