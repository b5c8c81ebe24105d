-- Ordered now, collected later: prices and tariffs stay those of the day of the order.
ALTER TABLE orders ADD COLUMN harga_terkunci INTEGER NOT NULL DEFAULT 0;
ALTER TABLE orders ADD COLUMN rounding_mode_snapshot TEXT;
ALTER TABLE orders ADD COLUMN rounding_to_snapshot INTEGER;
ALTER TABLE dining_reservations ADD COLUMN jenis TEXT NOT NULL DEFAULT 'meja';
ALTER TABLE dining_reservations ADD COLUMN dari_tablet INTEGER NOT NULL DEFAULT 0;
ALTER TABLE dining_reservations ADD COLUMN customer_id TEXT;
ALTER TABLE dining_reservations ADD COLUMN price_level_id TEXT;
ALTER TABLE dining_reservations ADD COLUMN order_id TEXT;
ALTER TABLE dining_reservations ADD COLUMN deposit_paid_at TEXT;
ALTER TABLE dining_reservations ADD COLUMN tax_type_snapshot TEXT;
ALTER TABLE dining_reservations ADD COLUMN tax_rate_snapshot REAL;
ALTER TABLE dining_reservations ADD COLUMN service_charge_rate_snapshot REAL;
ALTER TABLE dining_reservations ADD COLUMN price_mode_snapshot TEXT;
ALTER TABLE dining_reservations ADD COLUMN rounding_mode_snapshot TEXT;
ALTER TABLE dining_reservations ADD COLUMN rounding_to_snapshot INTEGER;
ALTER TABLE dining_reservations ADD COLUMN subtotal_dipesan INTEGER NOT NULL DEFAULT 0;
ALTER TABLE dining_reservations ADD COLUMN service_dipesan INTEGER NOT NULL DEFAULT 0;
ALTER TABLE dining_reservations ADD COLUMN pajak_dipesan INTEGER NOT NULL DEFAULT 0;
ALTER TABLE dining_reservations ADD COLUMN pembulatan_dipesan INTEGER NOT NULL DEFAULT 0;
ALTER TABLE dining_reservations ADD COLUMN total_dipesan INTEGER NOT NULL DEFAULT 0;
ALTER TABLE dining_reservations ADD COLUMN dp_nasib TEXT;
ALTER TABLE dining_reservations ADD COLUMN dp_selesai_pada TEXT;
ALTER TABLE dining_reservations ADD COLUMN dp_selesai_oleh TEXT;
ALTER TABLE dining_reservations ADD COLUMN dp_disetujui_oleh TEXT;
ALTER TABLE dining_reservations ADD COLUMN dp_alasan TEXT;
CREATE TABLE IF NOT EXISTS reservasi_barang (
  id TEXT PRIMARY KEY,
  reservation_id TEXT NOT NULL REFERENCES dining_reservations(id) ON DELETE CASCADE,
  urutan INTEGER NOT NULL DEFAULT 0,
  menu_item_id TEXT NOT NULL,
  variant_id TEXT,
  item_name TEXT NOT NULL,
  variant_name TEXT,
  unit_price INTEGER NOT NULL,
  quantity INTEGER NOT NULL,
  notes TEXT,
  is_taxable INTEGER NOT NULL DEFAULT 1,
  is_service_charged INTEGER NOT NULL DEFAULT 1,
  modifiers TEXT NOT NULL DEFAULT '[]',
  created_at TEXT,
  synced_at TEXT,
  is_dirty INTEGER DEFAULT 0
);
CREATE INDEX IF NOT EXISTS idx_reservasi_barang_reservasi ON reservasi_barang (reservation_id, urutan);
CREATE INDEX IF NOT EXISTS idx_reservasi_pesanan ON dining_reservations (outlet_id, jenis, reservation_date);
