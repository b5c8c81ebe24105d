import type { OrderType } from '@/lib/order/order-values';
import type { BillKind, OpenBillCard } from './open-bill';
import { parseObject } from '@/lib/parse-object';
import { parseStoredTime } from '@/lib/time';

/** What is to be paid of an unpaid bill now, and what is still to come. */
export interface BillDue {
  total: number;
  /** Where only what is made is charged: the rest, and what all will come to. */
  belum?: number;
  total_semua?: number;
}

export interface OpenOrderRow extends BillDue {
  id: string;
  local_order_number: string;
  order_type: OrderType;
  table_number: string | null;
  customer_name: string | null;
  created_at: string | null;
  shift_id: string | null;
  /** Of the game that it belongs to, and what that is played at. */
  arena_sesi_id?: string | null;
  arena_meja?: string | null;
  /** 1 when a closed shift left it. */
  warisan: number;
}

/** The unpaid orders that a closing shift hands to the next, kept with the closed shift. */
export interface InheritedOrders {
  alasan: string;
  pesanan: InheritedOrder[];
}

export interface InheritedOrder {
  nomor: string;
  tempat: string;
  pelanggan: string | null;
  total: number;
}

export const UNPAID_ORDER_OLD_MS = 2 * 60 * 60_000;

/** What is not made yet is still to come only where it isn't charged already. */
export function dueOfBill({ total, totalSemua, belumDibuat, hanyaDibuat }: OpenBillCard): BillDue {
  return { total, total_semua: totalSemua, belum: hanyaDibuat ? belumDibuat : 0 };
}

export function sumOfBills(bills: readonly BillDue[]): Required<BillDue> & { total: number } {
  const sum = (amount: (bill: BillDue) => number | null | undefined) =>
    bills.reduce((all, bill) => all + (amount(bill) ?? 0), 0);
  return {
    total: sum(({ total }) => total),
    total_semua: sum(({ total, total_semua }) => total_semua ?? total),
    belum: sum(({ belum }) => belum),
  };
}

/** Below what is charged so far: what the guests will pay once all is made. */
export function unmadeText({ total_semua = 0, belum = 0 }: Omit<BillDue, 'total'>): string | null {
  return belum > 0 ? `Total ${total_semua.toLocaleString('id-ID')}, ${belum} menu belum dibuat` : null;
}

export function orderPlaceLabel({
  order_type: type,
  table_number: table,
  arena_sesi_id: game,
  arena_meja: unit,
}: Pick<OpenOrderRow, 'order_type' | 'table_number' | 'arena_sesi_id' | 'arena_meja'>): string {
  if (game) return unit || 'Arena';
  if (type === 'dine_in') return table ? `Meja ${table}` : 'Makan di tempat';
  if (type === 'takeaway') return 'Bawa pulang';
  return type === 'delivery' ? 'Antar' : 'Canvasser';
}

/** The floor plan shows whose bill is a table's own; all others wait in Open Bill, the games apart. */
export function unpaidOrderPlace({
  order_type: type,
  table_number: table,
  arena_sesi_id: game,
}: OpenOrderRow): 'denah' | BillKind {
  if (game) return 'arena';
  return type === 'dine_in' && table ? 'denah' : 'kafe';
}

export function summariseInheritedOrders(rows: readonly OpenOrderRow[]): InheritedOrder[] {
  return rows.map((row) => ({
    nomor: row.local_order_number,
    tempat: orderPlaceLabel(row),
    pelanggan: row.customer_name?.trim() || null,
    // The whole bill: what isn't made yet is the next shift's, too.
    total: row.total_semua ?? row.total,
  }));
}

export function parseInheritedOrders(text: string | null | undefined): InheritedOrders {
  const record = parseObject(text);
  if (!record || !Array.isArray(record.pesanan)) return { alasan: '', pesanan: [] };
  const orders = record.pesanan as (Record<string, unknown> | null)[];
  return {
    alasan: typeof record.alasan === 'string' ? record.alasan : '',
    pesanan: orders.flatMap((order) => {
      if (typeof order?.nomor !== 'string' || typeof order.total !== 'number') return [];
      return [
        {
          nomor: order.nomor,
          tempat: typeof order.tempat === 'string' ? order.tempat : '',
          pelanggan: typeof order.pelanggan === 'string' ? order.pelanggan : null,
          total: order.total,
        },
      ];
    }),
  };
}

/** The orders that somebody should ask about: left by an earlier shift, or waiting for long. */
export function summarizeUnpaidOrders<Row extends OpenOrderRow>(
  rows: readonly Row[],
  now: number,
): { pesanan: Row[]; warisan: number; lama: number; teks: string } | null {
  const isOld = ({ created_at: created }: Row) =>
    created !== null && now - parseStoredTime(created).getTime() >= UNPAID_ORDER_OLD_MS;
  const flagged = rows.filter((row) => row.warisan === 1 || isOld(row));
  if (flagged.length === 0) return null;
  const inherited = flagged.filter((row) => row.warisan === 1).length;
  const old = flagged.length - inherited;
  const parts = [
    inherited > 0 && `${inherited} dari shift sebelumnya`,
    old > 0 && `${old} sudah lebih dari 2 jam`,
  ].filter(Boolean);
  return {
    pesanan: flagged,
    warisan: inherited,
    lama: old,
    teks: `${flagged.length} pesanan belum dibayar: ${parts.join(' dan ')}`,
  };
}
