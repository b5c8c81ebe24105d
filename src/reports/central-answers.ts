import { groupBy } from '@/lib/group-by';
import type { OrderType } from '@/lib/order/order-values';
import type { ExpenseSource } from '@/services/cash/expense.service';
import type { PromoUsage } from '@/services/customers/promo.service';
import {
  listOf,
  number,
  numberOrNull,
  numbers,
  objectOf,
  rowsOf,
  text,
  textOrNull,
  texts,
  textsOrNull,
  timeOrNull,
  type Fields,
} from './central-fields';
import type { ChannelReport } from './channels';
import type { DiscountRow, DiscountSource } from './discounts';
import type { ExpenseReport } from './expenses';
import type { KitchenReport } from './kitchen';
import type { ReturnsReport } from './losses';
import type { ItemExportRow, OrderExportRow } from './order-rows';
import type { PeriodCompare } from './period-compare';
import type { PriceLevelRow } from './price-levels';
import { profitOf, type ProfitReport } from './profit';
import type { ProfitLossReport } from './profit-loss';
import type { PurchaseReport } from './purchases';
import { sumOf } from './read-in-pieces';
import type { RefundRow } from './refunds';
import { average, type SalesReport } from './sales';
import { groupPaymentBreakdown } from '@/db/pembayaran-nota';
import type { ShiftReportRow } from './shifts';
import type { ServiceChargeReport, TaxReport } from './taxes';
import type { TipsReport } from './tips';

/** The central server's reports, in the shape of those that the tablet reckons itself. */

export function parseSalesReport(data: unknown): SalesReport {
  const answer = objectOf(data, 'penjualan');
  const { total_revenue, total_transactions } = numbers(answer, 'total_revenue', 'total_transactions');
  const methods = listOf(
    answer.per_metode,
    (row) => [text(row.method, 'unknown'), number(row.amount)] as const,
  );
  return {
    total_revenue,
    total_transactions,
    avg_order_value: average(total_revenue, total_transactions),
    by_payment_method: Object.fromEntries(methods),
    daily_sales: listOf(answer.daily, (row) => {
      const { revenue, transaction_count } = numbers(row, 'revenue', 'transaction_count');
      const avg_value = average(revenue, transaction_count);
      return { date: text(row.date), revenue, transaction_count, avg_value };
    }),
    rincian_metode: groupPaymentBreakdown(
      listOf(answer.baris_metode, (row) => ({
        jenis: text(row.jenis, 'lainnya'),
        nama: text(row.nama),
        ...numbers(row, 'total', 'nota'),
      })),
    ),
  };
}

export function parseProfitReport(data: unknown): ProfitReport {
  const answer = objectOf(data, 'profit');
  const profitIn = (fields: Fields, revenue = 'revenue', hpp = 'hpp') =>
    profitOf(number(fields[revenue]), number(fields[hpp]));
  const total = profitIn(answer, 'total_revenue', 'total_hpp');
  return {
    total_revenue: total.revenue,
    total_hpp: total.hpp,
    total_gross_profit: total.gross_profit,
    avg_margin_pct: total.margin_pct,
    ...numbers(answer, 'retur_pendapatan', 'retur_hpp'),
    daily_profit: listOf(answer.daily_profit, (row) => ({ date: text(row.date), ...profitIn(row) })),
    top_items: listOf(answer.top_items, (row) => {
      const level = text(row.price_level_name);
      return {
        name: level ? `${text(row.name)} [${level}]` : text(row.name),
        qty: number(row.qty),
        ...texts(row, 'satuan', 'kategori', 'merek'),
        ...profitIn(row),
      };
    }),
  };
}

export function parseTaxReport(data: unknown): TaxReport {
  const answer = objectOf(data, 'pajak');
  return {
    ...numbers(answer, 'total_tax', 'tax_rate'),
    tax_type: text(answer.tax_type, 'pb1'),
    mixed_rates: answer.mixed_rates === true,
    daily_tax: listOf(answer.daily_tax, (row) => ({
      date: text(row.date),
      ...numbers(row, 'transaction_count', 'tax_amount'),
    })),
  };
}

export function parseServiceChargeReport(data: unknown): ServiceChargeReport {
  const answer = objectOf(data, 'service');
  return {
    ...numbers(answer, 'total_amount', 'sc_rate'),
    mixed_rates: answer.mixed_rates === true,
    daily_sc: listOf(answer.daily_sc, (row) => ({
      date: text(row.date),
      ...numbers(row, 'transaction_count', 'amount'),
    })),
  };
}

export function parsePromoReport(data: unknown): PromoUsage[] {
  return rowsOf(data, 'promo', (row) => ({
    ...textsOrNull(row, 'promotion_id', 'promotion_name', 'promotion_type'),
    ...numbers(row, 'usage_count', 'total_discount_amount'),
  }));
}

export function parseProfitLossReport(data: unknown): ProfitLossReport {
  const report = numbers(
    objectOf(data, 'neraca'),
    'gross_revenue',
    'total_discount_promo',
    'total_discount_voucher',
    'total_discount_manual',
    'total_discount_loyalty',
    'total_discount',
    'net_revenue',
    'business_revenue',
    'delivery_fee',
    'service_charge',
    'tax',
    'service_charge_included',
    'service_charge_added',
    'tax_included',
    'tax_added',
    'rounding',
    'hpp',
    'refund_revenue',
    'refund_hpp',
    'gross_profit',
    'operating_expense',
    'net_profit_after_expense',
    'transaction_count',
  );
  return { ...report, net_profit: report.gross_profit };
}

export function parsePriceLevelReport(data: unknown): PriceLevelRow[] {
  return listOf(objectOf(data, 'price level').rows, (row) => ({
    price_level_id: textOrNull(row.price_level_id),
    price_level_name: text(row.price_level_name, 'Harga Normal'),
    order_type: text(row.order_type) as OrderType,
    ...numbers(
      row,
      'transaction_count',
      'gross_revenue',
      'net_revenue',
      'net_sales_ex_tax',
      'hpp',
      'gross_profit',
    ),
    margin_pct: numberOrNull(row.margin_pct),
  }));
}

export function parseShiftReport(data: unknown): ShiftReportRow[] {
  return rowsOf(data, 'laporan shift', (row) => ({
    ...texts(row, 'shift_id', 'outlet_id'),
    user_id: text(row.kasir_id),
    user_name: textOrNull(row.kasir_name),
    name: textOrNull(row.name),
    opened_at: timeOrNull(row.shift_started_at) ?? '',
    closed_at: timeOrNull(row.shift_ended_at),
    opening_cash: number(row.opening_cash),
    sales_total: number(row.total_revenue),
    closing_cash_expected: numberOrNull(row.closing_cash_expected),
    closing_cash_actual: numberOrNull(row.closing_cash_actual),
    cash_difference: numberOrNull(row.cash_difference),
    status: text(row.status, 'closed'),
  }));
}

export function parseExpenseReport(data: unknown): ExpenseReport {
  const answer = objectOf(data, 'biaya');
  return {
    daftar: listOf(answer.daftar, (row) => ({
      ...texts(row, 'id', 'expense_date', 'description'),
      category_name: textOrNull(row.category_name),
      payment_source: text(row.payment_source) as ExpenseSource,
      amount: number(row.amount),
    })),
    kategori: addUpByName(
      listOf(answer.kategori, (row) => ({
        ...textsOrNull(row, 'category_id', 'category_name'),
        ...numbers(row, 'jumlah', 'total'),
      })),
    ),
    harian: listOf(answer.harian, (row) => ({ date: text(row.date), total: number(row.total) })),
    ...numbers(answer, 'total', 'dari_kas', 'jumlah'),
    terpotong: answer.terpotong === true,
  };
}

/** Two tablets may each have made a category of this name: it is one to whoever reads the report. */
function addUpByName(categories: ExpenseReport['kategori']): ExpenseReport['kategori'] {
  return [...groupBy(categories, ({ category_name: name }) => name).values()]
    .map((same) => ({
      ...same[0]!,
      jumlah: sumOf(same, ({ jumlah }) => jumlah),
      total: sumOf(same, ({ total }) => total),
    }))
    .toSorted((one, other) => other.total - one.total);
}

export function parseTipsReport(data: unknown): TipsReport {
  const answer = objectOf(data, 'tip');
  return {
    rows: listOf(answer.rows, (row) => ({
      ...textsOrNull(row, 'waiter_id', 'waiter_name'),
      ...numbers(row, 'order_count', 'tips_cash', 'tips_non_cash', 'tips_total', 'sales_served'),
    })),
    ...numbers(answer, 'total_tips', 'total_cash_tips'),
  };
}

export function parsePurchaseReport(data: unknown): PurchaseReport {
  const answer = objectOf(data, 'pembelian');
  return {
    bySupplier: listOf(answer.by_supplier, (row) => ({
      supplier_id: textOrNull(row.supplier_id),
      supplier_name: text(row.supplier_name),
      ...numbers(row, 'po_count', 'total_amount', 'paid_amount', 'outstanding'),
    })),
    entries: listOf(answer.entries, (row) => ({
      ...texts(row, 'id', 'purchase_date', 'supplier_name'),
      invoice_number: textOrNull(row.invoice_number),
      ...numbers(row, 'total_amount', 'paid_amount', 'item_count'),
    })),
    ...numbers(answer, 'total_amount', 'total_outstanding'),
  };
}

export function parseKitchenReport(data: unknown): KitchenReport {
  const answer = objectOf(data, 'kinerja dapur');
  return {
    items: listOf(answer.items, (row) => ({
      menu_item_id: textOrNull(row.menu_item_id),
      name: text(row.name),
      ...numbers(row, 'served_count', 'avg_minutes', 'max_minutes', 'slow_count'),
    })),
    ...numbers(answer, 'total_items', 'avg_minutes', 'slow_count', 'unfinished_count'),
  };
}

export interface TopItem {
  menu_item_id: string | null;
  name: string;
  qty: number;
  satuan: string | null;
  revenue: number;
}

export function parseTopItemsReport(data: unknown): TopItem[] {
  return rowsOf(data, 'menu terlaris', (row) => ({
    menu_item_id: textOrNull(row.menu_item_id),
    name: text(row.item_name),
    qty: number(row.total_qty),
    satuan: textOrNull(row.satuan),
    revenue: number(row.total_revenue),
  }));
}

export function parseDiscountReport(data: unknown): DiscountRow[] {
  return listOf(objectOf(data, 'diskon').baris, (row) => ({
    sumber: text(row.sumber) as DiscountSource,
    tipe: text(row.tipe),
    ...numbers(row, 'jumlah', 'total_diskon'),
  }));
}

export function parsePeriodCompareReport(data: unknown): PeriodCompare {
  const answer = objectOf(data, 'periodik');
  const [current, previous] = [objectOf(answer.current, 'periode'), objectOf(answer.previous, 'periode')];
  const figuresOf = (period: Fields) =>
    numbers(period, 'revenue', 'transaction_count', 'avg_order', 'total_discount');
  const labelOf = (period: Fields) => `${text(period.dari)} – ${text(period.sampai)}`;
  return {
    current: figuresOf(current),
    previous: figuresOf(previous),
    periodLabel: labelOf(current),
    previousLabel: labelOf(previous),
  };
}

export function parseChannelReport(data: unknown): ChannelReport {
  const answer = objectOf(data, 'channel');
  return {
    channels: listOf(answer.channels, (row) => ({
      order_type: text(row.order_type) as OrderType,
      ...numbers(row, 'cnt', 'revenue'),
    })),
    hourly: listOf(answer.hourly, (row) => numbers(row, 'hour', 'cnt', 'revenue')),
  };
}

export function parseReturnsReport(data: unknown): ReturnsReport {
  const answer = objectOf(data, 'retur dan void');
  const figures = ([status, name]: readonly [ReturnsReport['byStatus'][number]['status'], string]) => ({
    status,
    cnt: number(answer[`${name}_count`]),
    nominal: number(answer[`${name}_amount`]),
  });
  const byStatus = (
    [
      ['cancelled', 'cancel'],
      ['voided', 'void'],
      ['refunded', 'refund'],
    ] as const
  )
    .map(figures)
    .filter(({ cnt }) => cnt > 0);
  const reasonOf = (row: Fields) => ({
    reason: text(row.alasan, '(tanpa alasan)'),
    cnt: number(row.jumlah),
    nominal: number(row.total),
  });
  const reasons = [...listOf(answer.alasan_batal, reasonOf), ...listOf(answer.alasan_retur, reasonOf)];
  return {
    byStatus,
    byReason: reasons.toSorted((a, b) => b.cnt - a.cnt),
    totalNominal: sumOf(byStatus, (row) => row.nominal),
    totalCount: sumOf(byStatus, (row) => row.cnt),
  };
}

/** The bills behind a report, for a file. */
export interface CentralOrderRows {
  nota: OrderExportRow[];
  barang: ItemExportRow[];
  retur: RefundRow[];
  /** There are more bills than were asked for. */
  terpotong: boolean;
}

export function parseOrderRowsReport(data: unknown): CentralOrderRows {
  const answer = objectOf(data, 'rincian nota');
  return {
    nota: listOf(answer.nota, (row) => ({
      ...texts(
        row,
        'id',
        'nomor',
        'tanggal',
        'jam',
        'kasir',
        'order_type',
        'meja',
        'pelanggan',
        'price_level',
        'metode',
        'nama_metode',
      ),
      ...numbers(
        row,
        'subtotal',
        'diskon',
        'diskon_loyalty',
        'service',
        'pajak',
        'pembulatan',
        'ongkir',
        'total',
        'pendapatan_usaha',
        'tarif_pajak',
        'tarif_service',
        'hpp',
        'punya_barang',
        'dp',
        'retur',
      ),
      jenis_pajak: text(row.jenis_pajak, 'pb1'),
      mode_harga: text(row.mode_harga, 'exclude'),
    })),
    barang: listOf(answer.barang, (row) => ({
      ...texts(row, 'nomor', 'tanggal', 'jam', 'nama', 'varian', 'kategori', 'merek', 'satuan', 'catatan'),
      ...numbers(row, 'qty', 'harga', 'subtotal', 'diskon'),
    })),
    retur: listOf(answer.retur, (row) => ({
      ...texts(row, 'date', 'nota'),
      jenis: text(row.jenis, 'penuh'),
      ...numbers(row, 'pendapatan', 'hpp'),
    })),
    terpotong: answer.terpotong === true,
  };
}
