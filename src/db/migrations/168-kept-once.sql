-- What is kept of a row before it changes is kept once. "OR IGNORE" doesn't say so when an upsert sets off the trigger:
-- there, the upsert's own way with conflicts holds, and the pulled row would be refused.
CREATE TRIGGER IF NOT EXISTS trg_baris_pusat_sekali BEFORE INSERT ON baris_pusat
WHEN EXISTS (SELECT 1 FROM baris_pusat WHERE tabel = NEW.tabel AND baris_id = NEW.baris_id)
BEGIN
  SELECT RAISE(IGNORE);
END;
CREATE TRIGGER IF NOT EXISTS trg_meja_lama_sekali BEFORE INSERT ON meja_lama
WHEN EXISTS (SELECT 1 FROM meja_lama WHERE order_id = NEW.order_id AND table_id = NEW.table_id)
BEGIN
  SELECT RAISE(IGNORE);
END;
