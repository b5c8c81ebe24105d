import { clearCachedOutletId } from '@/db/current-outlet';
import { getFirst, query, runBatch, type BatchStatement } from '@/db/database';
import { buildChildReferenceMap, repointReferences } from '@/db/foreign-keys';
import { deleteSettingStatement, readSetting, settingUpsertStatement } from '@/db/settings';
import { wajibAlamatServerDiizinkan } from '@/lib/web/alamat-server';
import { forgetLoginToken } from '@/services/accounts/masuk-server.service';
import { PESAN_TABLET_TERIKAT_OUTLET, readOutletOfData } from '@/services/central/bound-outlet';

export interface OutletRekeyResult {
  /** The outlet that the tablet had made for itself, empty when there was none. */
  dari: string;
  ke: string;
  berubah: boolean;
}

interface OutletColumn {
  table: string;
  column: string;
}

/**
 * Makes the tablet one of the server's outlet: everything that names its own outlet moves there, and from now
 * on it syncs. All or nothing. Whoever keeps the outlet in memory has to read it anew afterwards.
 */
export async function linkDeviceToServerOutlet({
  serverUrl,
  outletServerId,
  namaOutlet = '',
  also = [],
}: {
  serverUrl: string;
  outletServerId: string;
  namaOutlet?: string;
  /** What has to change in the same moment. */
  also?: readonly BatchStatement[];
}): Promise<OutletRekeyResult> {
  if (!serverUrl.trim()) throw new Error('Alamat server kosong.');
  const origin = wajibAlamatServerDiizinkan(serverUrl);
  const bound = await readOutletOfData();
  if (bound && bound !== outletServerId.trim()) throw new Error(PESAN_TABLET_TERIKAT_OUTLET);
  const { hasil, pernyataan } = await rekeyOutletStatements(outletServerId, namaOutlet);
  await runBatch([
    ...pernyataan,
    settingUpsertStatement('server_url', origin),
    settingUpsertStatement('sync_server_ready', '1'),
    deleteSettingStatement('auth_token'),
    ...also,
  ]);
  clearCachedOutletId();
  forgetLoginToken();
  return hasil;
}

export async function rekeyOutletStatements(
  outletServerId: string,
  outletName = '',
): Promise<{ hasil: OutletRekeyResult; pernyataan: BatchStatement[] }> {
  const [newId, name] = [outletServerId.trim(), outletName.trim()];
  if (!newId) throw new Error('ID outlet dari server kosong.');
  const oldId = (await readSetting('outlet_id')) ?? '';
  const moves = oldId !== '' && oldId !== newId;
  return {
    hasil: { dari: oldId, ke: newId, berubah: moves },
    pernyataan: [
      ...(moves ? await moveStatements(oldId, newId, name) : []),
      settingUpsertStatement('outlet_id', newId),
      settingUpsertStatement('outlet_pusat_id', newId),
      ...(name ? [settingUpsertStatement('outlet_name', name)] : []),
    ],
  };
}

/** Where rows name an outlet, read from the schema so that later tables are covered too. */
export function listOutletColumns(): Promise<OutletColumn[]> {
  return query(
    `SELECT t.name AS "table", c.name AS "column" FROM sqlite_schema AS t, pragma_table_info(t.name) AS c
     WHERE t.type = 'table' AND t.name <> 'outlets' AND t.name NOT LIKE 'sqlite\\_%' ESCAPE '\\'
       AND (c.name = 'outlet_id' OR c.name LIKE '%\\_outlet\\_id' ESCAPE '\\')`,
  );
}

/** Rows that would collide with rows of the new outlet give way to them, with everything that names them. */
export async function mergeOutletRowsOnRekey(oldId: string, newId: string): Promise<BatchStatement[]> {
  const references = await buildChildReferenceMap();
  const [before, after]: [BatchStatement[], BatchStatement[]] = [[], []];
  for (const { table, column } of await listOutletColumns()) {
    const gone = new Set<string>();
    for (const index of await uniqueIndexesWithColumn(table, column)) {
      for (const { id, successor } of await findCollisions(table, column, index, oldId, newId)) {
        if (gone.has(id)) continue;
        gone.add(id);
        const [first, second] = await repointReferences(table, id, successor, references);
        before.push(...first, { statement: `DELETE FROM "${table}" WHERE id = ?`, values: [id] });
        after.push(...second);
      }
    }
  }
  return [...before, ...after];
}

interface UniqueIndex {
  columns: string[];
  /** Holds for a part of the rows only. */
  isPartial: boolean;
}

export async function uniqueIndexesWithColumn(table: string, column: string): Promise<UniqueIndex[]> {
  const rows = await query<{ name: string; partial: number; column: string }>(
    `SELECT i.name, i.partial, c.name AS "column" FROM pragma_index_list(?) AS i, pragma_index_info(i.name) AS c
     WHERE i."unique" = 1 ORDER BY i.seq, c.seqno`,
    [table],
  );
  const indexes = new Map<string, UniqueIndex>();
  for (const row of rows) {
    const index = indexes.get(row.name) ?? { columns: [], isPartial: row.partial === 1 };
    indexes.set(row.name, { ...index, columns: [...index.columns, row.column] });
  }
  return [...indexes.values()].filter(({ columns }) => columns.includes(column));
}

async function moveStatements(oldId: string, newId: string, name: string): Promise<BatchStatement[]> {
  const exists = (id: string) => getFirst('SELECT 1 FROM outlets WHERE id = ?', [id]);
  const [local, known] = [await exists(oldId), await exists(newId)];
  const columns = await listOutletColumns();
  // The new outlet is there before anything points to it, and the old one goes when nothing does any more.
  return [
    ...(local && !known ? await copyOutletStatements(oldId, newId, name) : []),
    ...(await mergeOutletRowsOnRekey(oldId, newId)),
    ...columns.map(({ table, column }) => ({
      statement: `UPDATE "${table}" SET "${column}" = ? WHERE "${column}" = ?`,
      values: [newId, oldId],
    })),
    ...(local ? [{ statement: 'DELETE FROM outlets WHERE id = ?', values: [oldId] }] : []),
    // What a drawer still holds, for one, is kept under the outlet's name.
    {
      statement: `UPDATE OR REPLACE app_settings SET key = REPLACE(key, ?, ?)
        WHERE key LIKE '%:' || ? AND key NOT LIKE 'kosong\\_ke:%' ESCAPE '\\'`,
      values: [oldId, newId, oldId],
    },
  ];
}

async function copyOutletStatements(oldId: string, newId: string, name: string): Promise<BatchStatement[]> {
  const columns = await query<{ name: string }>("SELECT name FROM pragma_table_info('outlets')");
  const copied = columns.filter((column) => column.name !== 'id').map((column) => `"${column.name}"`);
  return [
    {
      statement: `INSERT INTO outlets (id, ${copied.join(', ')}) SELECT ?, ${copied.join(', ')} FROM outlets WHERE id = ?`,
      values: [newId, oldId],
    },
    ...(name ? [{ statement: 'UPDATE outlets SET name = ? WHERE id = ?', values: [name, newId] }] : []),
  ];
}

function findCollisions(
  table: string,
  column: string,
  { columns, isPartial }: UniqueIndex,
  oldId: string,
  newId: string,
): Promise<{ id: string; successor: string }[]> {
  // In a partial index an empty column keeps its row out: two members without a number aren't one member.
  const same = columns
    .filter((other) => other !== column)
    .map((other) => ` AND theirs."${other}" ${isPartial ? '=' : 'IS'} ours."${other}"`);
  return query(
    `SELECT id, successor FROM (
       SELECT ours.id, (SELECT theirs.id FROM "${table}" AS theirs
         WHERE theirs."${column}" = ?${same.join('')} ORDER BY theirs.rowid LIMIT 1) AS successor
       FROM "${table}" AS ours WHERE ours."${column}" = ?)
     WHERE successor IS NOT NULL`,
    [newId, oldId],
  );
}
