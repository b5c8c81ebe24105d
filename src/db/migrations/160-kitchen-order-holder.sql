-- The other tablet that has told the kitchen of the order since; none while this one does.
ALTER TABLE kot_nota ADD COLUMN pemegang TEXT;
