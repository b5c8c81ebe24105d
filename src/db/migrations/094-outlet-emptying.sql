-- Only a registered tablet: on a new one a 0 would make its offline sales look like old data.
INSERT OR IGNORE INTO app_settings (key, value, updated_at)
SELECT 'kosong_ke:' || value, '0', strftime('%Y-%m-%dT%H:%M:%fZ', 'now') FROM app_settings
WHERE key = 'outlet_id' AND value <> ''
  AND EXISTS (SELECT 1 FROM app_settings WHERE key = 'sync_server_ready' AND value = '1');
