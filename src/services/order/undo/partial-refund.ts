import { roundRupiah } from '@/lib/money/order-totals';
import { formatQtyUnit, isValidQty, priceTimesQty, subtractQty, toMilli } from '@/lib/money/quantity';

/** The order's money as far as its lines share it. */
export interface RefundedOrderMoney {
  total: number;
  delivery_fee: number;
  tax_amount: number;
  service_charge_amount: number;
  tax_rate: number;
  service_charge_rate: number;
  price_mode: string;
}

export interface RefundableLine {
  id: string;
  unit_price: number;
  quantity: number;
  discount_amount: number;
  is_taxable: boolean;
  is_service_charged: boolean;
  satuan: string | null;
  /** Returned before. */
  sudah: number;
  /** To be returned now. */
  minta: number;
}

export interface PartialRefundResult {
  amount: number;
  tax_amount: number;
  service_charge_amount: number;
  /** The share of the order's value that is back after this refund, 0 to 1. */
  porsi: number;
  /** For each requested line, in the order's order. */
  per_baris: number[];
}

export interface ReturnLine {
  order_item_id: string;
  quantity: number;
}

export function returnLinesFromQuantities(
  quantities: ReadonlyMap<string, number>,
  unitOf: (orderItemId: string) => string | null,
): ReturnLine[] {
  const lines: ReturnLine[] = [];
  for (const [order_item_id, typed] of quantities) {
    if (!Number.isFinite(typed)) continue;
    const quantity = unitOf(order_item_id) ? toMilli(typed) / 1000 : Math.floor(typed);
    if (quantity > 0) lines.push({ order_item_id, quantity });
  }
  return lines;
}

/** Gives the lines with what is asked of each, or refuses it. */
export function validatePartialRefundItems(
  { baris, nama }: { baris: readonly RefundableLine[]; nama: ReadonlyMap<string, string> },
  requested: readonly ReturnLine[],
): RefundableLine[] {
  if (requested.length === 0) throw new Error('Pilih paling sedikit satu barang untuk diretur.');
  const asked = new Map<string, number>();
  for (const { order_item_id, quantity } of requested) {
    const line = baris.find(({ id }) => id === order_item_id);
    if (!line) throw new Error('Ada barang yang tidak ada di nota ini atau sudah dibatalkan.');
    if (asked.has(line.id)) throw new Error('Barang yang sama disebut dua kali.');
    if (!isValidQty(quantity, line.satuan)) {
      throw new Error(
        line.satuan
          ? 'Jumlah retur harus lebih dari 0, paling banyak 3 angka di belakang koma.'
          : 'Jumlah retur tiap barang paling sedikit satu.',
      );
    }
    const left = Math.max(0, subtractQty(line.quantity, line.sudah));
    if (toMilli(quantity) > toMilli(left)) {
      throw new Error(
        `${nama.get(line.id) || 'Barang'} yang bisa diretur tinggal ${formatQtyUnit(left, line.satuan)}.`,
      );
    }
    asked.set(line.id, quantity);
  }
  return baris.map((line) => ({ ...line, minta: asked.get(line.id) ?? 0 }));
}

/** What the line carries of the order's total, unrounded. */
export function lineChargeBreakdown(
  line: RefundableLine,
  nota: RefundedOrderMoney,
): { nilai: number; service: number; pajak: number } {
  const gross = priceTimesQty(Math.max(0, line.unit_price), Math.max(0, line.quantity));
  const net = gross - Math.min(gross, Math.max(0, line.discount_amount));
  const serviceRate = line.is_service_charged ? Math.max(0, nota.service_charge_rate) / 100 : 0;
  const taxRate = line.is_taxable ? Math.max(0, nota.tax_rate) / 100 : 0;
  const isIncluded = nota.price_mode === 'include';
  const base = isIncluded ? net / ((1 + serviceRate) * (1 + taxRate)) : net;
  const service = base * serviceRate;
  const pajak = (base + service) * taxRate;
  return { nilai: isIncluded ? net : net + service + pajak, service, pajak };
}

/**
 * Priced from the share returned so far, less what earlier refunds paid: however an order is returned,
 * its refunds add up to its total.
 */
export function apportionPartialRefund(
  nota: RefundedOrderMoney,
  lines: readonly RefundableLine[],
  done: { amount: number; tax: number; service: number },
): PartialRefundResult {
  const whole = { nilai: 0, service: 0, pajak: 0 };
  const returned = { nilai: 0, service: 0, pajak: 0 };
  for (const line of lines.filter(({ quantity }) => quantity > 0)) {
    const value = lineChargeBreakdown(line, nota);
    const fraction = Math.min(1, Math.max(0, (line.sudah + line.minta) / line.quantity));
    for (const key of ['nilai', 'service', 'pajak'] as const) {
      whole[key] += value[key];
      returned[key] += value[key] * fraction;
    }
  }
  const share = (total: number, part: number, of: number, before: number) =>
    of <= 0 || total <= 0 ? 0 : Math.max(0, roundRupiah((total * part) / of) - before);

  const asked = lines.filter(({ minta }) => minta > 0);
  const goods = goodsTotal(nota);
  const amount = share(goods, returned.nilai, whole.nilai, done.amount);
  const tax = Math.min(amount, share(nota.tax_amount, returned.pajak, whole.pajak, done.tax));
  const service = Math.min(
    amount - tax,
    share(nota.service_charge_amount, returned.service, whole.service, done.service),
  );
  return {
    amount,
    tax_amount: tax,
    service_charge_amount: service,
    porsi: whole.nilai > 0 ? Math.min(1, returned.nilai / whole.nilai) : 0,
    per_baris: refundByLine(amount, nota, asked),
  };
}

/** What each of the returned lines has of their refund. */
export function refundByLine(
  amount: number,
  nota: RefundedOrderMoney,
  returned: readonly RefundableLine[],
): number[] {
  const weightOf = (line: RefundableLine) =>
    lineChargeBreakdown(line, nota).nilai * Math.min(1, line.minta / line.quantity);
  return spread(amount, returned.map(weightOf));
}

/** The delivery fee never comes back with a part of the goods. */
export function goodsTotal({ total, delivery_fee }: { total: number; delivery_fee: number }): number {
  return Math.max(0, total - delivery_fee);
}

/** The last line takes the rest, so that the lines add up. */
function spread(amount: number, weights: readonly number[]): number[] {
  const sum = weights.reduce((total, weight) => total + weight, 0);
  let left = amount;
  return weights.map((weight, index) => {
    const isLast = index === weights.length - 1;
    const part = isLast ? left : Math.min(left, sum > 0 ? roundRupiah((amount * weight) / sum) : 0);
    left -= part;
    return part;
  });
}
