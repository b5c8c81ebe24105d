-- Receipts of an outlet that was given a name aren't headed by the example's. A connected tablet has the server's.
UPDATE outlets SET receipt_business_name = NULL
WHERE receipt_business_name = 'Sorvena Café' AND name <> 'Sorvena Cafe Pusat'
  AND COALESCE(kolom_tertunda, '') NOT LIKE '%receipt_business_name%'
  AND NOT EXISTS (SELECT 1 FROM app_settings WHERE key = 'sync_server_ready' AND value = '1');
