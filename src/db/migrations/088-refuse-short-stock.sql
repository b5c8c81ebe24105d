ALTER TABLE outlets ADD COLUMN tolak_stok_kurang INTEGER NOT NULL DEFAULT 0;
-- An outlet that sold strictly while offline goes on refusing.
UPDATE outlets SET tolak_stok_kurang = 1 WHERE stok_offline_ketat = 1 AND tolak_stok_kurang = 0;
