-- Every answer of the central server asks for these, after years too.
CREATE INDEX IF NOT EXISTS idx_receivable_payments_waktu ON receivable_payments (paid_at);
CREATE INDEX IF NOT EXISTS idx_receivables_dicicil ON receivables (id) WHERE status = 'open' AND paid_amount > 0;
CREATE INDEX IF NOT EXISTS idx_cash_mutations_dp ON cash_mutations (created_at) WHERE jenis = 'dp_kembali';
CREATE INDEX IF NOT EXISTS idx_reservasi_duduk ON dining_reservations (table_id) WHERE status = 'seated';
CREATE INDEX IF NOT EXISTS idx_reservasi_tanggal ON dining_reservations (reservation_date);
CREATE INDEX IF NOT EXISTS idx_reservasi_kotor ON dining_reservations (is_dirty) WHERE is_dirty = 1;
