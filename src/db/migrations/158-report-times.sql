-- A report reads its own days of stock movements and points, not those of all years.
CREATE INDEX IF NOT EXISTS idx_stock_mutations_waktu ON stock_mutations (created_at);
CREATE INDEX IF NOT EXISTS idx_loyalty_point_logs_waktu ON loyalty_point_logs (created_at);
