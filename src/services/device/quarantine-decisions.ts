import { logAction } from '@/db/audit';
import {
  dalamTransaksiTanpaKunciAsing,
  query,
  type BatchStatement,
  type Query,
  type Row,
  type SqlValue,
} from '@/db/database';
import { deleteSettingStatement } from '@/db/settings';
import { readTableColumns } from '@/db/table-columns';
import { isActiveOwner } from '@/lib/people/hak-akses';
import { nowIso } from '@/lib/time';
import { requireRight } from '@/services/accounts/rights/person';
import { TABLES_WITH_SHIFT } from './outlet-clearing';

export interface QuarantineGroup {
  kelompok: string;
  /** Of the row that the others hang on. */
  tabel: string;
  nomor: string | null;
  total: number | null;
  waktu: string | null;
  jumlahBaris: number;
  dibuat: string;
  keputusan: 'kirim' | 'abaikan' | null;
}

export const PESAN_KARANTINA_SUDAH_ADA =
  'Data ini sudah ada lagi di perangkat, biasanya karena sudah ditarik dari pusat. Bandingkan isinya: pilih Timpa bila data dari sebelum pengosongan yang benar, atau Abaikan.';

const OWNER_ONLY = 'Hanya owner yang bisa memutuskan data dari sebelum outlet dikosongkan.';
const NO_GROUP = 'Kelompok karantina tidak ditemukan.';
const DECIDED = 'Kelompok ini sudah diputuskan.';
const DRAWER_COUNTED =
  'Shift ini sudah ditutup dan uangnya sudah dihitung. Data lama akan membukanya lagi, jadi pilih Abaikan.';

/** What else goes when a quarantined copy takes a row's place, the rows below first. */
const CHILDREN: Readonly<Record<string, readonly (readonly [table: string, where: string])[]>> = {
  orders: [
    ['order_item_modifiers', 'order_item_id IN (SELECT id FROM order_items WHERE order_id = ?)'],
    ['order_item_components', 'order_item_id IN (SELECT id FROM order_items WHERE order_id = ?)'],
    ['order_items', 'order_id = ?'],
    ['order_discounts', 'order_id = ?'],
    ['order_payments', 'order_id = ?'],
  ],
  refunds: [['refund_items', 'refund_id = ?']],
};

/** Undecided groups first, then the newest. */
export function listQuarantineGroups(): Promise<QuarantineGroup[]> {
  return query(
    `SELECT g.kelompok, r.tabel, g.jumlahBaris, r.dibuat,
       CASE WHEN r.keputusan IN ('kirim', 'abaikan') THEN r.keputusan END AS keputusan,
       CAST(json_extract(r.isi, '$.local_order_number') AS TEXT) AS nomor,
       CAST(json_extract(r.isi, '$.total') AS REAL) AS total, json_extract(r.isi, '$.created_at') AS waktu
     FROM (SELECT kelompok, COUNT(*) AS jumlahBaris FROM karantina_kosong GROUP BY kelompok) AS g
     JOIN karantina_kosong AS r ON r.kelompok = g.kelompok
       AND SUBSTR(r.kelompok, INSTR(r.kelompok, '|') + 1) = r.tabel || ':' || r.baris_id
     ORDER BY keputusan IS NOT NULL, r.dibuat DESC, r.kelompok`,
  );
}

/** Puts the group back as unsent rows, so that the next run sends it like anything else. */
export async function sendQuarantineGroup(
  group: string,
  userId: string,
  { timpa = false }: { timpa?: boolean } = {},
): Promise<number> {
  await requireRight(userId, isActiveOwner, OWNER_ONLY);
  const count = await dalamTransaksiTanpaKunciAsing(async ({ query: read, runBatch }) => {
    const rows = await readGroup(read, group);
    const columns = await readTableColumns(read);
    const [statements, ids] = [[] as BatchStatement[], new Map<string, string[]>()];
    for (const { tabel, baris_id, isi } of rows) {
      const stored = JSON.parse(isi) as Row;
      const found = await findInPlace(read, tabel, stored);
      if (tabel === 'shifts' && reopensDrawer(stored, found)) {
        if (rows.length === 1) throw new Error(DRAWER_COUNTED);
        // What moved in or out of it is true all the same.
        continue;
      }
      if (found.length > 0 && !timpa) throw new Error(PESAN_KARANTINA_SUDAH_ADA);
      for (const { id } of found) {
        // Should the server prefer its own copy, it has to send that once more.
        statements.push(...replaceStatements(tabel, id), deleteSettingStatement('pull_transaksi_since'));
      }
      statements.push(insertAgain(tabel, stored, columns.get(tabel)!));
      ids.set(tabel, [...(ids.get(tabel) ?? []), baris_id]);
    }
    await runBatch([...statements, ...releaseStatements(ids), decisionStatement(group, 'kirim', userId)]);
    await checkReferences(read, ids);
    return [...ids.values()].flat().length;
  });
  await logDecision('karantina_dikirim', group, userId, { jumlah_baris: count });
  return count;
}

/** Leaves the group as a trace. */
export async function ignoreQuarantineGroup(group: string, userId: string): Promise<void> {
  await requireRight(userId, isActiveOwner, OWNER_ONLY);
  await dalamTransaksiTanpaKunciAsing(async ({ query: read, runBatch }) => {
    await readGroup(read, group);
    await runBatch([decisionStatement(group, 'abaikan', userId)]);
  });
  await logDecision('karantina_diabaikan', group, userId, {});
}

/** As a sheet for people. */
export function exportQuarantineRows(): Promise<Record<string, SqlValue>[]> {
  return query(
    `SELECT kelompok AS "Kelompok", tabel AS "Tabel", baris_id AS "Id baris", dibuat AS "Masuk karantina",
       COALESCE(keputusan, 'belum diputuskan') AS "Keputusan", isi AS "Isi"
     FROM karantina_kosong ORDER BY kelompok, urutan`,
  );
}

interface QuarantinedRow {
  tabel: string;
  baris_id: string;
  isi: string;
  keputusan: string | null;
}

/** Parents first. Refuses a group that is unknown or decided. */
async function readGroup(read: Query, group: string): Promise<QuarantinedRow[]> {
  const rows = await read<QuarantinedRow>(
    'SELECT tabel, baris_id, isi, keputusan FROM karantina_kosong WHERE kelompok = ? ORDER BY urutan',
    [group],
  );
  if (rows.length === 0) throw new Error(NO_GROUP);
  if (rows.some(({ keputusan }) => keputusan)) throw new Error(DECIDED);
  return rows;
}

/** Itself, or what there can be only once: an order that was refunded here may have been refunded elsewhere since. */
function findInPlace(
  read: Query,
  table: string,
  { id, order_id, jenis }: Row,
): Promise<(Row & { id: string })[]> {
  if (table !== 'refunds' || jenis !== 'penuh') return read(`SELECT * FROM "${table}" WHERE id = ?`, [id!]);
  return read("SELECT id FROM refunds WHERE id = ? OR (order_id = ? AND jenis = 'penuh')", [id!, order_id!]);
}

/** The money that was counted in it would be gone, and other tablets keep it closed. */
function reopensDrawer(stored: Row, found: readonly Row[]): boolean {
  return stored.status === 'open' && found.some(({ status }) => status === 'closed');
}

function replaceStatements(table: string, id: string): BatchStatement[] {
  return [
    ...(CHILDREN[table] ?? []).map(([child, where]) => ({
      statement: `DELETE FROM ${child} WHERE ${where}`,
      values: [id],
    })),
    { statement: `DELETE FROM "${table}" WHERE id = ?`, values: [id] },
  ];
}

function insertAgain(table: string, stored: Row, columns: ReadonlyMap<string, unknown>): BatchStatement {
  const row: Row = {
    ...stored,
    ...(table === 'orders' ? { push_gagal: 0, push_alasan: null } : {}),
    // What came back goes as a part of its refund, which nothing marks as sent.
    is_dirty: table === 'refund_items' ? 0 : 1,
  };
  const names = Object.keys(row).filter((name) => columns.has(name));
  // Of a member's birthday discounts, one a year is noted.
  const insert = table === 'loyalty_birthday_claims' ? 'INSERT OR IGNORE' : 'INSERT';
  return {
    statement: `${insert} INTO "${table}" (${names.map((name) => `"${name}"`).join(', ')})
      VALUES (${names.map(() => '?').join(', ')})`,
    values: names.map((name) => row[name]!),
  };
}

/**
 * Shifts, tables and reservations that have gone since are let go, and dishes that have moved to another bill; an
 * order remembers the shift it was made in.
 */
function releaseStatements(ids: ReadonlyMap<string, string[]>): BatchStatement[] {
  const release = (table: string, column: string, parent: string, more = '') => ({
    statement: `UPDATE ${table} SET ${more}${column} = NULL WHERE id IN (SELECT value FROM json_each(?))
      AND ${column} IS NOT NULL AND ${column} NOT IN (SELECT id FROM ${parent})`,
    values: [JSON.stringify(ids.get(table))],
  });
  return [
    ...TABLES_WITH_SHIFT.filter((table) => ids.has(table)).map((table) =>
      release(
        table,
        'shift_id',
        'shifts',
        table === 'orders' ? 'shift_id_asal = COALESCE(shift_id_asal, shift_id), ' : '',
      ),
    ),
    ...(ids.has('orders')
      ? [
          release('orders', 'reservation_id', 'dining_reservations'),
          release('orders', 'table_id', 'dining_tables'),
        ]
      : []),
    ...(ids.has('order_discounts') ? [release('order_discounts', 'order_item_id', 'order_items')] : []),
  ];
}

async function checkReferences(read: Query, ids: ReadonlyMap<string, string[]>): Promise<void> {
  for (const [table, rows] of ids) {
    const dangling = await read(
      `SELECT 1 FROM "${table}" AS t JOIN pragma_foreign_key_check(?) AS v ON v.rowid = t.rowid
       WHERE t.id IN (SELECT value FROM json_each(?)) LIMIT 1`,
      [table, JSON.stringify(rows)],
    );
    if (dangling.length > 0) {
      throw new Error(
        `Data ini merujuk data lain yang sudah tidak ada di perangkat, jadi tidak bisa dikirim. Export datanya lalu pilih Abaikan (${table})`,
      );
    }
  }
}

function decisionStatement(group: string, decision: 'kirim' | 'abaikan', userId: string): BatchStatement {
  return {
    statement: `UPDATE karantina_kosong SET keputusan = ?, diputuskan_pada = ?, diputuskan_oleh = ?
      WHERE kelompok = ?`,
    values: [decision, nowIso(), userId, group],
  };
}

function logDecision(
  action: string,
  group: string,
  userId: string,
  detail: Record<string, unknown>,
): Promise<void> {
  return logAction({
    category: 'setting',
    action,
    userId,
    targetId: group,
    targetType: 'karantina_kosong',
    detail,
  });
}
