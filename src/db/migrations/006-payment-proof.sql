ALTER TABLE orders ADD COLUMN payment_proof_image TEXT;
