-- An older database may hold a stock count that was posted twice: the first movement stays its own.
UPDATE stock_mutations SET reference_id = NULL
WHERE reference_type = 'opname'
  AND NOT EXISTS (SELECT 1 FROM sqlite_schema WHERE name = 'idx_stock_mutations_sesi_opname')
  AND rowid > (
    SELECT MIN(twin.rowid) FROM stock_mutations AS twin
    WHERE twin.reference_type = 'opname' AND twin.reference_id = stock_mutations.reference_id
      AND twin.material_id IS stock_mutations.material_id
  );
CREATE UNIQUE INDEX IF NOT EXISTS idx_stock_mutations_sesi_opname ON stock_mutations (reference_id, material_id) WHERE reference_type = 'opname';
