ALTER TABLE outlets ADD COLUMN receipt_template TEXT NOT NULL DEFAULT 'ringkas';
