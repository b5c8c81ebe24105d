-- Older orders hold their total before the member discount. The marker and the subtraction hold
-- together: with one and not the other, the discount would come off again.
-- The missing marker leads the join, so that later starts don't read through all orders.
-- @atomic
UPDATE orders SET total = MAX(0, total - loyalty_discount_amount)
WHERE rowid IN (
  SELECT orders.rowid
  FROM (
    SELECT 1 WHERE NOT EXISTS (SELECT 1 FROM app_settings WHERE key = 'loyalty_total_migrated_v1')
  )
  CROSS JOIN orders
  WHERE loyalty_discount_amount > 0
);
INSERT OR IGNORE INTO app_settings (key, value, updated_at)
VALUES ('loyalty_total_migrated_v1', '1', datetime('now'));
-- @end
