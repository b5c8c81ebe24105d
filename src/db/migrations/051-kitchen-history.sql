-- The kitchen display also lists paid orders. Without this the whole old sales history would stand in
-- it as waiting. Once in the life of the data: later lines are really waiting.
-- @atomic
UPDATE order_items SET status = 'served'
WHERE NOT EXISTS (SELECT 1 FROM app_settings WHERE key = 'riwayat_dapur_dirapikan_v1')
  AND COALESCE(status, 'pending') <> 'served'
  AND order_id IN (SELECT id FROM orders WHERE status NOT IN ('open', 'ready'));
INSERT OR IGNORE INTO app_settings (key, value, updated_at)
VALUES ('riwayat_dapur_dirapikan_v1', '1', datetime('now'));
-- @end
