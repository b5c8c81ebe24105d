ALTER TABLE outlet_stocks ADD COLUMN cost REAL;
