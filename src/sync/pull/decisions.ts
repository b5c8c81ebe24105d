import { query, run, type BatchStatement, type SqlValue } from '@/db/database';
import { factsOf } from '@/db/tables';
import { recordOf, textOf } from '@/lib/parse-object';
import { withCapital } from '@/lib/text';
import { nowIso } from '@/lib/time';
import { newId } from '@/lib/uuid';
import { decidedMarkStatement } from '@/services/menu/marked-dishes';
import { BATAS_TOLAK, isGivenUp } from '@/db/refused-rows';
import { settledChildrenStatements } from './order-children';
import { decidedPaymentStatement } from './refused-payments';
import { type PulledRow } from '@/sync/ground/statement';

/** A change of master data that the owner has refused. */
export interface RejectedProposal {
  tabel: string;
  barisId: string;
  nama: string;
  catatan: string;
  pada: string;
}

/** Begins the reason of an order that needn't be sent any more: the server's copy counts. */
export const DECIDED_BY_OWNER = 'Diputuskan owner di Rekonsiliasi';

/** Elsewhere these have a longer or a shorter name. */
const OWN_LABELS: Readonly<Record<string, string>> = {
  item_variants: 'Varian',
  inventory_materials: 'Bahan baku',
};

const isOrder = `push_gagal >= ${BATAS_TOLAK}`;

/** Rows that the owner settles on the dashboard, with what makes one held here. */
const RECONCILED: Readonly<Record<string, { held: string; versionsSince: number }>> = {
  // Counting its refusal has raised the order's own version.
  orders: { held: isOrder, versionsSince: 1 },
  ...Object.fromEntries(
    ['refunds', 'cash_mutations', 'expenses', 'receivable_payments', 'supplier_payments'].map((table) => [
      table,
      { held: isGivenUp(table), versionsSince: 0 },
    ]),
  ),
};

/** What the owner said to this tablet's changes of master data. */
export function proposalDecisionStatements(decisions: unknown): BatchStatement[] {
  return namedRows(decisions).flatMap(({ tabel, baris_id, status, catatan }) => {
    const values = [tabel, baris_id];
    const marks = tabel === 'menu_items' ? [decidedMarkStatement(baris_id)] : [];
    if (status === 'ditolak') {
      // The refused change of an old dish waits no longer: a pull has put the server's values back.
      const refused = {
        statement: `INSERT INTO usulan_tertunda (tabel, baris_id, status, catatan, diputus_pada)
          VALUES (?, ?, 'ditolak', ?, ?) ON CONFLICT (tabel, baris_id) DO UPDATE
          SET status = excluded.status, catatan = excluded.catatan, diputus_pada = excluded.diputus_pada`,
        values: [...values, textOf(catatan), nowIso()],
      };
      return [refused, ...marks];
    }
    const decided = { statement: 'DELETE FROM usulan_tertunda WHERE tabel = ? AND baris_id = ?', values };
    return tabel === 'menu_items' ? [decided, ...marks, photosAgainStatement(baris_id)] : [decided];
  });
}

/** As long as the server didn't know the dish, it refused the photos. */
function photosAgainStatement(item: string): BatchStatement {
  return {
    statement: 'UPDATE menu_images SET percobaan_kirim = 0 WHERE item_id = ? AND is_dirty = 1',
    values: [item],
  };
}

/** The server asks for rows that it had refused: their count begins anew. */
export function retryRequestStatements(requests: unknown): BatchStatement[] {
  return namedRows(requests).map(({ tabel, baris_id }) =>
    tabel === 'orders'
      ? { statement: 'UPDATE orders SET push_gagal = 0 WHERE id = ? AND is_dirty = 1', values: [baris_id] }
      : {
          statement: 'DELETE FROM tolakan_baris WHERE tabel = ? AND baris_id = ?',
          values: [tabel, baris_id],
        },
  );
}

/**
 * The owner has settled held rows on the dashboard: they needn't be sent any more. One that has changed since
 * goes once more, and only once for this decision.
 */
export function reconciliationDecisionStatements(decisions: unknown): BatchStatement[] {
  const now = nowIso();
  return namedRows(decisions).flatMap((decision) => {
    const rule = RECONCILED[decision.tabel];
    const version = decision.versi_diputuskan;
    if (!rule || !Number.isInteger(version)) return [];
    return settle(decision, rule, Number(version), now);
  });
}

function settle(
  { tabel: table, baris_id: id, catatan, kode }: NamedRow,
  { held, versionsSince }: (typeof RECONCILED)[string],
  version: number,
  now: string,
): BatchStatement[] {
  const note = textOf(catatan).trim();
  const reason = `${DECIDED_BY_OWNER}${note ? `: ${note}` : ''}`.slice(0, 300);
  const detail = JSON.stringify({ tabel: table, kode: kode ?? null, catatan: note || null, versi: version });
  const isHeld = `id = ? AND is_dirty = 1 AND ${held}`;
  const isDecided = `${isHeld} AND versi_lokal = ?`;
  const decided: SqlValue[] = [id, version + versionsSince];
  const marker = `keputusan_tertahan_kirim_ulang:${table}:${id}`;
  const isNews = 'EXISTS (SELECT 1 FROM app_settings WHERE key = ? AND updated_at = ?)';
  return [
    {
      statement: `INSERT INTO audit_log (id, category, action, target_id, target_type, detail, created_at)
        SELECT ?, 'sync', 'tertahan_diputuskan_owner', id, ?, ?, ? FROM ${table} WHERE ${isDecided}`,
      values: [newId(), table === 'orders' ? 'order' : table, detail, now, ...decided],
    },
    ...(table === 'orders'
      ? [
          ...settledChildrenStatements(id, isDecided, decided),
          decidedPaymentStatement(isDecided, decided),
          {
            statement: `UPDATE orders SET is_dirty = 0, push_gagal = 0, push_alasan = ? WHERE ${isDecided}`,
            values: [reason, ...decided],
          },
        ]
      : [{ statement: `UPDATE ${table} SET is_dirty = 0 WHERE ${isDecided}`, values: decided }]),
    {
      statement: `INSERT INTO app_settings (key, value, updated_at)
        SELECT ?, ?, ? FROM ${table} WHERE ${isHeld}
        ON CONFLICT (key) DO UPDATE SET value = excluded.value, updated_at = excluded.updated_at
          WHERE app_settings.value <> excluded.value`,
      values: [marker, String(version), now, id],
    },
    ...(table === 'orders'
      ? [
          {
            statement: `UPDATE orders SET push_gagal = 0 WHERE ${isHeld} AND ${isNews}`,
            values: [id, marker, now],
          },
        ]
      : [
          {
            statement: `DELETE FROM tolakan_baris WHERE tabel = ? AND baris_id = ? AND ${isNews}`,
            values: [table, id, marker, now],
          },
          {
            statement: `DELETE FROM tolakan_baris WHERE tabel = ? AND baris_id = ? AND gagal >= ${BATAS_TOLAK}
              AND EXISTS (SELECT 1 FROM ${table} WHERE id = ? AND COALESCE(is_dirty, 0) = 0)`,
            values: [table, id, id],
          },
        ]),
  ];
}

/** Movements of cash that were refused because the server didn't know their person or their shift yet. */
export function clearCashMutationRejections(
  users: readonly PulledRow[],
  shifts: readonly PulledRow[],
): BatchStatement[] {
  if (users.length + shifts.length === 0) return [];
  const ids = (rows: readonly PulledRow[]) => JSON.stringify(rows.map(({ id }) => id));
  return [
    {
      statement: `DELETE FROM tolakan_baris WHERE tabel = 'cash_mutations' AND alasan LIKE '%tidak ada%'
        AND baris_id IN (SELECT id FROM cash_mutations WHERE is_dirty = 1
          AND (created_by IN (SELECT value FROM json_each(?)) OR shift_id IN (SELECT value FROM json_each(?))))`,
      values: [ids(users), ids(shifts)],
    },
  ];
}

export async function listRejectedProposals(): Promise<RejectedProposal[]> {
  try {
    const rows = await query<{
      tabel: string;
      baris_id: string;
      catatan: string | null;
      diputus_pada: string | null;
    }>(
      `SELECT tabel, baris_id, catatan, diputus_pada FROM usulan_tertunda
       WHERE status = 'ditolak' ORDER BY diputus_pada DESC`,
    );
    return rows.map(({ tabel, baris_id, catatan, diputus_pada }) => ({
      tabel,
      barisId: baris_id,
      nama: OWN_LABELS[tabel] ?? withCapital(factsOf(tabel).label ?? tabel),
      catatan: catatan ?? '',
      pada: diputus_pada ?? '',
    }));
  } catch {
    return [];
  }
}

export function clearRejectedProposals(): Promise<void> {
  return run("DELETE FROM usulan_tertunda WHERE status = 'ditolak'");
}

type NamedRow = PulledRow & { tabel: string; baris_id: string };

function namedRows(list: unknown): NamedRow[] {
  if (!Array.isArray(list)) return [];
  return list
    .map(recordOf)
    .filter((row): row is NamedRow => Boolean(textOf(row.tabel) && textOf(row.baris_id)));
}
