import { familyOf } from '@/lib/derived-id';
import { recordOf, textOf } from '@/lib/parse-object';
import { roundRupiah } from '@/lib/money/order-totals';
import { subtractQty } from '@/lib/money/quantity';
import type { CartLine } from './cart-line';
import { UNPAID_STATUSES } from './order-values';

/** A bill as the central server has it. */
export interface ServerBill {
  id: string;
  status: string;
  total: number;
  /** Until when a guest may still be paying it by phone; "ya" where the server names no time. */
  bayarHpSampai: string | null;
  pembayar: { jenis: string; nama: string; pada: string | null } | null;
  barang: ServerBillLine[];
}

export interface ServerBillLine {
  id: string;
  nama: string;
  jumlah: number;
  subtotal: number;
  batal: boolean;
}

/** Why nothing could be decided. The payment goes on then. */
export type BillCheckSkip = 'tidak_berlaku' | 'offline' | 'pusat_lama' | 'galat' | 'tak_terbaca' | 'lambat';

/** What the cashier must hear before taking money. */
export type BillNews =
  | { jenis: 'final' | 'menunggu_hp'; isi: ServerBill }
  | {
      jenis: 'berubah';
      isi: ServerBill;
      /** What this tablet lacks, also where it is only more of a line. */
      baru: ServerBillLine[];
      /** What the cart still holds though it was called off. */
      batal: ServerBillLine[];
    };

export type BillCheckResult =
  | BillNews
  | { jenis: 'cocok'; isi: ServerBill }
  | { jenis: 'lewati'; sebab: BillCheckSkip };

/** What the tablet knows of a bill's lines. */
export interface KnownLines {
  /** Cancelled ones too. */
  ids: ReadonlySet<string>;
  quantities: ReadonlyMap<string, number>;
  /** Portions that were taken off here, and that the server still counts. */
  takenOff: ReadonlyMap<string, number>;
}

export const STATUS_BILL_FINAL: readonly string[] = ['paid', 'void', 'voided', 'cancelled', 'refunded'];

/** Servers of several ages answer, each in its own form. Nothing for what is no answer about this bill. */
export function parseServerBillCheck(body: unknown, orderId: string): ServerBill | null {
  const { data } = recordOf(body);
  const answer = recordOf(data && typeof data === 'object' ? data : body);
  const tables = recordOf(answer.tabel);
  const [firstOrder] = Array.isArray(tables.orders) ? tables.orders : [];
  const order = recordOf(answer.order || answer.nota || firstOrder);
  const status = textOf(answer.status || order.status).toLowerCase();
  const id = textOf(answer.order_id || order.id);
  const barang = parseLines(
    Array.isArray(answer.barang) ? answer.barang : answer.order_items || tables.order_items || [],
  );
  if (!status || (id && id !== orderId) || !barang) return null;
  const until = textOf(answer.bayar_hp_sampai || order.bayar_hp_sampai);
  return {
    id: orderId,
    status: isTrue(answer.final) && !STATUS_BILL_FINAL.includes(status) ? 'paid' : status,
    total: numberOf(answer.total || order.total),
    bayarHpSampai: until || (isTrue(answer.menunggu_bayar_hp) ? 'ya' : null),
    pembayar: parsePayer(answer.pembayaran || answer.pembayar),
    barang,
  };
}

/** What has happened to the bill elsewhere that concerns whoever pays it now. */
export function compareServerBill(
  bill: ServerBill,
  known: KnownLines,
  cart: readonly Pick<CartLine, 'line_id' | 'quantity'>[],
): BillCheckResult {
  if (STATUS_BILL_FINAL.includes(bill.status)) return { jenis: 'final', isi: bill };
  if (bill.bayarHpSampai) return { jenis: 'menunggu_hp', isi: bill };
  if (!UNPAID_STATUSES.includes(bill.status)) return { jenis: 'lewati', sebab: 'tak_terbaca' };
  const inCart = new Set(cart.map(({ line_id }) => line_id));
  const batal = bill.barang.filter((line) => line.batal && inCart.has(line.id));
  // What is left of a dish that was divided stands in a row of its own.
  const isRest = ({ id, jumlah }: ServerBillLine) =>
    batal.some((whole) => familyOf(whole.id) === familyOf(id) && jumlah < whole.jumlah);
  const baru = bill.barang.flatMap((line) => {
    if (line.batal) return [];
    if (!known.ids.has(line.id)) return inCart.has(line.id) || isRest(line) ? [] : [line];
    const stored = known.quantities.get(line.id);
    if (stored === undefined) return [];
    const expected = subtractQty(stored, -(known.takenOff.get(line.id) ?? 0));
    return line.jumlah > expected ? [moreOf(line, expected)] : [];
  });
  return baru.length + batal.length > 0
    ? { jenis: 'berubah', isi: bill, baru, batal }
    : { jenis: 'cocok', isi: bill };
}

/** The same text for the same news, so that what the cashier has answered isn't asked again. */
export function billCheckSignature(result: BillCheckResult): string | null {
  switch (result.jenis) {
    case 'final':
      return `final:${result.isi.status}`;
    case 'menunggu_hp':
      return `hp:${result.isi.bayarHpSampai}`;
    case 'berubah': {
      const news = [
        ...result.baru.map(({ id, jumlah }) => `+${id}:${jumlah}`),
        ...result.batal.map(({ id }) => `-${id}`),
      ];
      return `berubah:${news.toSorted().join(',')}`;
    }
    case 'cocok':
    case 'lewati':
      return null;
  }
}

/** What the server has of a line beyond what is known here. */
function moreOf(line: ServerBillLine, stored: number): ServerBillLine {
  const jumlah = subtractQty(line.jumlah, stored);
  return { ...line, jumlah, subtotal: roundRupiah((line.subtotal * jumlah) / line.jumlah) };
}

function parseLines(list: unknown): ServerBillLine[] | null {
  if (!Array.isArray(list)) return null;
  const lines = list.map((entry): ServerBillLine => {
    const line = recordOf(entry);
    const names = [line.nama || line.name || line.item_name, line.varian || line.variant_name];
    return {
      id: textOf(line.id),
      nama: names.map(textOf).filter(Boolean).join(' ') || 'Barang',
      jumlah: numberOf(line.jumlah || line.quantity),
      subtotal: numberOf(line.subtotal),
      batal: isTrue(line.batal) || isTrue(line.cancelled) || line.status === 'cancelled',
    };
  });
  return lines.every(({ id }) => id) ? lines : null;
}

function parsePayer(given: unknown): ServerBill['pembayar'] {
  if (!given || typeof given !== 'object') return null;
  const payer = recordOf(given);
  return {
    jenis: isTrue(payer.perangkat_ini) ? 'perangkat_ini' : textOf(payer.jenis),
    nama: textOf(payer.perangkat_nama || payer.nama),
    pada: textOf(payer.pada || payer.dibayar_pada) || null,
  };
}

function isTrue(value: unknown): boolean {
  return value === true || value === 1 || value === '1' || value === 'true';
}

function numberOf(value: unknown): number {
  const number = typeof value === 'number' || typeof value === 'string' ? Number(value) : 0;
  return Number.isFinite(number) ? number : 0;
}
