ALTER TABLE cash_denominations ADD COLUMN synced_at TEXT;
