ALTER TABLE outlets ADD COLUMN transfer_bank_name TEXT;
ALTER TABLE outlets ADD COLUMN transfer_account_number TEXT;
ALTER TABLE outlets ADD COLUMN transfer_account_name TEXT;
ALTER TABLE outlets ADD COLUMN qris_merchant_name TEXT;
