import { logAction } from '@/db/audit';
import {
  bacaSerentak,
  dalamTransaksiTanpaKunciAsing,
  getFirst,
  type BatchStatement,
  type Query,
} from '@/db/database';
import { rotateDataEpochStatements } from '@/db/data-epoch';
import { readSetting } from '@/db/settings';
import { factsOf, tablesWith } from '@/db/tables';
import { totalOf } from '@/lib/counts';
import { technicalTextOf } from '@/lib/message-of';
import { isActiveOwner } from '@/lib/people/hak-akses';
import { requireRight } from '@/services/accounts/rights/person';
import { counterStatement } from '@/services/central/reset-counter';
import { createBackup } from './backup.service';
import type { SavedFile } from './backup-folder';
import { outletClearSteps, type ClearStep } from './clear-steps';
import { tellCleared } from './outlet-cleared';
import { quarantineUnsentRows } from './quarantine';

export interface OutletClearRequest {
  outletId: string;
  /** The server's count of clearings, null when the tablet clears by itself. */
  kosongKe: number | null;
  userId: string | null;
  asal: 'tablet' | 'pusat';
  /** The server has put an archive in the place of the old data. */
  dipulihkan?: boolean;
}

export interface OutletClearResult {
  /** Deleted rows by table. */
  rincian: Record<string, number>;
  total: number;
  belumTerkirim: number;
  dikarantina: number;
  cadangan: SavedFile | null;
  cadanganGagal: string | null;
}

/** Without its safety backup nothing is deleted. */
export class GalatCadanganKosongkan extends Error {
  override readonly name = 'GalatCadanganKosongkan';
  constructor(
    readonly sebab: string,
    readonly belumTerkirim: number,
  ) {
    super(
      `Data outlet belum dikosongkan karena cadangan gagal dibuat (${sebab}). ${belumTerkirim} data belum terkirim tetap aman di perangkat ini. Kosongkan ruang penyimpanan lalu sinkronkan lagi.`,
    );
  }
}

const PULL_MEMORY = [
  'pull_transaksi_since',
  'tarikan_ditolak',
  'tarikan_tertahan',
  'laporan_tarikan_terkirim',
  'low_stock_alert_count',
];
/** The server may have refused them for the sales that it had just lost, and some of those come back. */
const REFUSED_COUPONS_ONCE_MORE: BatchStatement = {
  statement: "UPDATE arena_kupon_lokal SET status = 'baru', pesan = NULL WHERE status = 'ditolak'",
};
/** Where rows of other outlets may name one of the deleted shifts. */
export const TABLES_WITH_SHIFT = tablesWith('refers').filter((table) => factsOf(table).refers?.shift_id);

/**
 * Deletes what has happened at the outlet; what it sells, with whom and how, stays. Unsent rows go into a backup
 * first, and into quarantine too when the server has ordered it: it may want them after all.
 */
export async function clearOutletData({
  outletId,
  kosongKe,
  userId,
  asal,
  dipulihkan = false,
}: OutletClearRequest): Promise<OutletClearResult> {
  if (!outletId) throw new Error('Outlet tidak dikenal.');
  const belumTerkirim = await countUnsentOutletRows(outletId);
  const actor = userId ?? (await readOldestOwner());
  const target = { userId: actor, targetId: outletId, targetType: 'outlet' };
  let cadangan: SavedFile | null = null;
  let cadanganGagal: string | null = null;
  if (belumTerkirim > 0) {
    try {
      cadangan = await createBackup(outletId, actor ?? '');
    } catch (error) {
      cadanganGagal = technicalTextOf(error);
      if (asal !== 'pusat') {
        await logAction({
          category: 'setting',
          action: 'outlet_data_clear_ditunda',
          ...target,
          detail: { asal, kosong_ke: kosongKe, belum_terkirim: belumTerkirim, sebab: cadanganGagal },
        });
        throw new GalatCadanganKosongkan(cadanganGagal, belumTerkirim);
      }
    }
  }
  const { rincian, dikarantina } = await clearOutletRows(outletId, kosongKe, asal === 'pusat');
  const total = totalOf(rincian);
  const fileName = cadangan?.namaBerkas ?? null;
  await logAction({
    category: 'setting',
    action: 'outlet_data_cleared',
    ...target,
    detail: {
      asal,
      kosong_ke: kosongKe,
      total,
      belum_terkirim: belumTerkirim,
      dikarantina,
      cadangan: fileName,
      rincian,
    },
  });
  tellCleared({ outletId, asal, total, belumTerkirim, dipulihkan });
  return { rincian, total, belumTerkirim, dikarantina, cadangan, cadanganGagal };
}

/** An owner's own decision, on a tablet that no server stands behind. */
export async function clearOutletFromTablet({
  userId,
  outletId,
}: {
  userId: string;
  outletId: string;
}): Promise<OutletClearResult> {
  await requireRight(userId, isActiveOwner, 'Hanya owner yang bisa mengosongkan data outlet.');
  if ((await readSetting('sync_server_ready')) === '1') {
    throw new Error(
      'Tablet ini tersambung ke pusat. Kosongkan outletnya lewat pusat supaya dasbor dan tablet lain ikut bersih.',
    );
  }
  return clearOutletData({ outletId, kosongKe: null, userId, asal: 'tablet' });
}

export async function countOutletRows(
  outletId: string,
): Promise<{ rincian: Record<string, number>; total: number }> {
  const steps = await stepsOf(outletId);
  const rincian = await bacaSerentak((read) => countSteps(read, steps, outletId));
  return { rincian, total: totalOf(rincian) };
}

export async function countUnsentOutletRows(outletId: string): Promise<number> {
  const steps = (await stepsOf(outletId)).filter(({ isSent }) => isSent);
  return totalOf(await bacaSerentak((read) => countSteps(read, steps, outletId, 'AND is_dirty = 1')));
}

async function clearOutletRows(
  outletId: string,
  counter: number | null,
  withQuarantine: boolean,
): Promise<{ rincian: Record<string, number>; dikarantina: number }> {
  const isOwn = (await readSetting('outlet_id')) === outletId;
  const steps = outletClearSteps(isOwn);
  return dalamTransaksiTanpaKunciAsing(async ({ query: read, runBatch }) => {
    const rincian = await countSteps(read, steps, outletId);
    const quarantine = withQuarantine ? await quarantineUnsentRows(read, steps, outletId, counter) : [];
    const shifts = steps.find(({ table }) => table === 'shifts')!;
    const shiftIds = JSON.stringify(
      (await read<{ id: string }>(`SELECT id FROM shifts WHERE ${shifts.where}`, [outletId])).map(
        ({ id }) => id,
      ),
    );
    await runBatch([
      ...quarantine,
      returnVouchersStatement(steps, outletId),
      REFUSED_COUPONS_ONCE_MORE,
      ...steps.map(({ table, where }) => ({
        statement: `DELETE FROM ${table} WHERE ${where}`,
        values: [outletId],
      })),
      ...freshStartStatements(outletId),
      ...steps
        .filter(({ isSent }) => isSent)
        .map(({ table }) => ({
          statement: `DELETE FROM tolakan_baris WHERE tabel = '${table}' AND baris_id NOT IN (SELECT id FROM ${table})`,
        })),
      ...TABLES_WITH_SHIFT.map((table) => ({
        statement: `UPDATE ${table} SET shift_id = NULL WHERE shift_id IN (SELECT value FROM json_each(?))`,
        values: [shiftIds],
      })),
      {
        statement: `DELETE FROM app_settings WHERE key = 'sisa_laci:' || ?
          OR key IN (SELECT 'hitung_laci:' || value FROM json_each(?))`,
        values: [outletId, shiftIds],
      },
      ...(isOwn
        ? [
            {
              statement: 'DELETE FROM app_settings WHERE key IN (SELECT value FROM json_each(?))',
              values: [JSON.stringify(PULL_MEMORY)],
            },
            { statement: 'DELETE FROM tarikan_datang' },
          ]
        : []),
      ...(withQuarantine
        ? [{ statement: 'DELETE FROM tarikan_tertunda' }, ...rotateDataEpochStatements()]
        : []),
      ...(counter === null ? [] : [counterStatement(outletId, counter)]),
    ]);
    return { rincian, dikarantina: quarantine.length };
  });
}

/** A voucher that only deleted orders have used can be used again. */
function returnVouchersStatement(steps: readonly ClearStep[], outletId: string): BatchStatement {
  const uses = steps.find(({ table }) => table === 'voucher_usages')!.where;
  return {
    statement: `UPDATE vouchers SET used_count = MAX(0, used_count -
        (SELECT COUNT(*) FROM voucher_usages WHERE voucher_id = vouchers.id AND ${uses}))
      WHERE id IN (SELECT voucher_id FROM voucher_usages WHERE ${uses})`,
    values: [outletId],
  };
}

/** Free tables, and members who have bought nothing yet. */
function freshStartStatements(outletId: string): BatchStatement[] {
  return [
    {
      statement: `UPDATE dining_tables SET status = 'available', current_order_id = NULL
        WHERE room_id IN (SELECT id FROM dining_rooms WHERE outlet_id = ?)`,
      values: [outletId],
    },
    {
      statement: `UPDATE loyalty_members SET total_spend = 0, visit_count = 0, last_transaction_at = NULL,
          total_points = MAX(0, COALESCE(
            (SELECT SUM(points_delta) FROM loyalty_point_logs WHERE member_id = loyalty_members.id), 0))
        WHERE outlet_id = ?`,
      values: [outletId],
    },
  ];
}

async function stepsOf(outletId: string): Promise<ClearStep[]> {
  return outletClearSteps((await readSetting('outlet_id')) === outletId);
}

async function countSteps(
  read: Query,
  steps: readonly ClearStep[],
  outletId: string,
  condition = '',
): Promise<Record<string, number>> {
  const counts: Record<string, number> = {};
  for (const { table, where } of steps) {
    const [row] = await read<{ n: number }>(
      `SELECT COUNT(*) AS n FROM ${table} WHERE (${where}) ${condition}`,
      [outletId],
    );
    if (row && row.n > 0) counts[table] = row.n;
  }
  return counts;
}

async function readOldestOwner(): Promise<string | null> {
  const owner = await getFirst<{ id: string }>(
    "SELECT id FROM users WHERE role = 'owner' AND is_active = 1 ORDER BY created_at LIMIT 1",
  );
  return owner?.id ?? null;
}
