-- What went to a printer that hasn't answered yet, as [[qty, tanda], …]: that paper may be out. It moves with its
-- line like what has printed.
ALTER TABLE kot_tercetak ADD COLUMN dikirim TEXT;
ALTER TABLE kot_tercetak ADD COLUMN kiriman TEXT;
