-- What the central server was last known to say of a person or a booking that was changed here a moment ago (isi), and
-- what this tablet had changed of it until then (ubahan). Other tablets may have changed the rest. It is never sent.
CREATE TABLE IF NOT EXISTS baris_pusat (
  tabel TEXT NOT NULL,
  baris_id TEXT NOT NULL,
  isi TEXT NOT NULL,
  ubahan TEXT NOT NULL DEFAULT '{}',
  PRIMARY KEY (tabel, baris_id)
);
-- The first change since the server has heard of the row: until now it stood here as it stands there.
CREATE TRIGGER IF NOT EXISTS trg_customers_baris_pusat AFTER UPDATE ON customers
WHEN COALESCE(OLD.is_dirty, 0) = 0 AND NEW.is_dirty = 1
BEGIN
  INSERT OR IGNORE INTO baris_pusat (tabel, baris_id, isi) VALUES ('customers', OLD.id, json_object(
    'name', OLD.name, 'phone', OLD.phone, 'address', OLD.address, 'notes', OLD.notes, 'member_id', OLD.member_id,
    'is_active', OLD.is_active));
END;
CREATE TRIGGER IF NOT EXISTS trg_loyalty_members_baris_pusat AFTER UPDATE ON loyalty_members
WHEN COALESCE(OLD.is_dirty, 0) = 0 AND NEW.is_dirty = 1
BEGIN
  INSERT OR IGNORE INTO baris_pusat (tabel, baris_id, isi) VALUES ('loyalty_members', OLD.id, json_object(
    'name', OLD.name, 'phone', OLD.phone, 'nik', OLD.nik, 'birth_date', OLD.birth_date, 'is_active', OLD.is_active));
END;
CREATE TRIGGER IF NOT EXISTS trg_dining_reservations_baris_pusat AFTER UPDATE ON dining_reservations
WHEN COALESCE(OLD.is_dirty, 0) = 0 AND NEW.is_dirty = 1
BEGIN
  INSERT OR IGNORE INTO baris_pusat (tabel, baris_id, isi) VALUES ('dining_reservations', OLD.id, json_object(
    'status', OLD.status, 'dp_nasib', OLD.dp_nasib, 'dp_selesai_pada', OLD.dp_selesai_pada,
    'dp_selesai_oleh', OLD.dp_selesai_oleh, 'dp_disetujui_oleh', OLD.dp_disetujui_oleh, 'dp_alasan', OLD.dp_alasan,
    'order_id', OLD.order_id, 'table_id', OLD.table_id, 'customer_id', OLD.customer_id,
    'customer_name', OLD.customer_name, 'customer_phone', OLD.customer_phone, 'party_size', OLD.party_size,
    'reservation_date', OLD.reservation_date, 'arrival_time', OLD.arrival_time,
    'grace_period_minutes', OLD.grace_period_minutes, 'notes', OLD.notes, 'deposit_amount', OLD.deposit_amount,
    'deposit_method', OLD.deposit_method));
END;
