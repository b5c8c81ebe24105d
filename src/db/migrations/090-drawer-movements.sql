ALTER TABLE cash_mutations ADD COLUMN jenis TEXT;
ALTER TABLE cash_mutations ADD COLUMN pihak_user_id TEXT;
ALTER TABLE cash_mutations ADD COLUMN pihak_nama TEXT;
ALTER TABLE shifts ADD COLUMN kas_ditinggal REAL;
ALTER TABLE shifts ADD COLUMN setor_kepada TEXT;
ALTER TABLE delivery_partners ADD COLUMN price_level_id TEXT;
ALTER TABLE delivery_partners ADD COLUMN payment_method_id TEXT;
