/** A refusal for a parent that the server didn't know yet; it is forgotten once the server does. */
export const parentWasMissing = (column: string) =>
  `(${column} LIKE '%belum ada di server%' OR ${column} LIKE '%belum ada di pusat%')`;

/** The server knows the output and every ingredient of the production. */
export const materialsKnownSql = (production: string) => `NOT EXISTS (
  SELECT 1 FROM inventory_materials AS bahan WHERE bahan.dikenal_pusat = 0
    AND (bahan.id = ${production}.output_material_id OR bahan.id IN (
      SELECT material_id FROM production_items WHERE production_id = ${production}.id)))`;

/** A production that waits here for now, so that the server doesn't know its stock movements. */
export const productionPushFilterSql = (production: string) => `(
  ${production}.is_dirty = 1 AND ${production}.voided_at IS NULL AND (
    NOT (${materialsKnownSql(production)}) OR EXISTS (
      SELECT 1 FROM tolakan_baris WHERE baris_id = ${production}.id AND gagal >= 1
        AND NOT ${parentWasMissing("COALESCE(alasan, '')")})))`;
