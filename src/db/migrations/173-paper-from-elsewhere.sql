-- 1 where another tablet has told the destination of the line. Only whoever printed a dish calls it off by itself.
ALTER TABLE kot_tercetak ADD COLUMN dari_luar INTEGER NOT NULL DEFAULT 0;
