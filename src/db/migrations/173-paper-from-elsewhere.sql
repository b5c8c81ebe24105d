-- 1 where another tablet has told the destination of the line. Only whoever printed a dish calls it off by itself.
-- @atomic unless kot_tercetak.dari_luar
ALTER TABLE kot_tercetak ADD COLUMN dari_luar INTEGER NOT NULL DEFAULT 0;
-- Until now, whoever held a bill told the kitchen all of it, also that it was called off.
DELETE FROM kot_tercetak
WHERE NOT EXISTS (SELECT 1 FROM app_settings WHERE key = 'kot_cetak_pesanan_tablet' AND value = '1')
  AND order_id IN (SELECT id FROM orders WHERE status = 'cancelled' AND asal_pusat IS NOT 1 AND owner_device_id <> ''
    AND owner_device_id <> (SELECT value FROM app_settings WHERE key = 'device_id'));
-- @end
