ALTER TABLE orders ADD COLUMN batal_disetujui_oleh TEXT;
ALTER TABLE orders ADD COLUMN batal_disetujui_pada TEXT;
ALTER TABLE outlets ADD COLUMN kot_pencetak_pusat TEXT;
ALTER TABLE outlets ADD COLUMN kot_pencetak_tablet TEXT;
