-- The table before that: a payment that names it was taken by a tablet that hadn't heard of the move.
ALTER TABLE kot_nota ADD COLUMN meja_sebelum TEXT;
