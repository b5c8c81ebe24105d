-- The kitchen display also lists paid orders. Without this the whole old sales history would stand in
-- it as waiting. Once in the life of the data: later lines are really waiting.
-- @atomic
UPDATE order_items SET status = 'served'
WHERE rowid IN (
  SELECT order_items.rowid
  FROM (
    SELECT 1 WHERE NOT EXISTS (SELECT 1 FROM app_settings WHERE key = 'riwayat_dapur_dirapikan_v1')
  )
  CROSS JOIN order_items
  JOIN orders ON orders.id = order_items.order_id
  WHERE COALESCE(order_items.status, 'pending') <> 'served' AND orders.status NOT IN ('open', 'ready')
);
INSERT OR IGNORE INTO app_settings (key, value, updated_at)
VALUES ('riwayat_dapur_dirapikan_v1', '1', datetime('now'));
-- @end
