/*
 * Tells what was given away on sales, and what was lost to bills called off or given back. The
 * first two answers start from the discount rows of the sold orders; the second also adds loyalty
 * discounts and whatever the rows don't explain. Where a discount came from is decided by the
 * helpers of the money reports, so both split it alike. Losses leave the sales aside and use the
 * undone orders and all refunds of the period.
 */
import { eachGroup, total, type ReportAnswers } from './facts';
import { sourceOf, unexplained } from './money';

/** What was given away, called off or given back. */
export const offerAnswers: ReportAnswers = {
  promo: ({ sold, discountsOf, rowsOf }) => {
    const promotions = new Map(rowsOf('promotions').map((row) => [row.id, row]));
    // Rows without a promotion, such as vouchers and manual discounts, form one group whose id,
    // name and type are null. Two rows on one bill count as one use.
    return eachGroup(
      sold.flatMap((order) => [...discountsOf(order)]),
      (row) => row.promotion_id,
      (rows) => ({
        promotion_id: rows[0]!.promotion_id,
        promotion_name: promotions.get(rows[0]!.promotion_id ?? '')?.name ?? null,
        promotion_type: promotions.get(rows[0]!.promotion_id ?? '')?.type ?? null,
        usage_count: new Set(rows.map((row) => row.order_id)).size,
        total_discount_amount: total(rows, (row) => row.amount),
      }),
    );
  },

  discounts: ({ sold, discountsOf }) => {
    // An order can give several entries. With a discount of 10000, one manual row of 6000 and 2000
    // for loyalty, they are 6000 manual, 4000 promo and 2000 loyalty. Amounts of 0 are dropped, or
    // they would raise the number of bills.
    const given = sold.flatMap((order) => {
      const rows = discountsOf(order);
      const entry = (sumber: string, tipe: string, amount: number) => ({ order, sumber, tipe, amount });
      return [
        ...rows.map((row) => entry(sourceOf(row), row.type, row.amount)),
        ...[unexplained(order, rows)].filter(Boolean).map((left) => entry('promo', 'discount_item', left)),
        ...[order.loyalty_discount_amount ?? 0]
          .filter((amount) => amount > 0)
          .map((amount) => entry('loyalty', 'discount_loyalty', amount)),
      ];
    });
    // A bill counts once in each group but can be in several, so adding up jumlah may give more
    // than the number of bills.
    const baris = eachGroup(
      given,
      ({ sumber, tipe }) => [sumber, tipe],
      (rows) => ({
        sumber: rows[0]!.sumber,
        tipe: rows[0]!.tipe,
        jumlah: new Set(rows.map(({ order }) => order.id)).size,
        total_diskon: total(rows, (row) => row.amount),
      }),
    );
    return { baris };
  },

  losses: ({ undone, allRefunds }) => {
    // Bills that were merged into another one are left behind without an amount.
    const lost = undone
      .filter((order) => order.status === 'voided' || order.total)
      .map(({ status, void_reason: reason, total: amount, deposit_amount: deposit }) => {
        // The deposit used lowers the loss of a voided bill, but never below 0: of 100000 with a
        // deposit of 30000, 70000 is lost; with 120000, nothing. Cancelled bills count in full.
        const used = status === 'voided' ? Math.min(Math.max(deposit ?? 0, 0), amount ?? 0) : 0;
        return { status, reason, amount: (amount ?? 0) - used };
      });
    const cancelled = lost.filter(({ status }) => status === 'cancelled');
    const voided = lost.filter(({ status }) => status === 'voided');
    // Reasons are compared without outer spaces. Null and blank ones share a group whose alasan is
    // undefined, so it is absent from the JSON.
    const reasons = (rows: readonly { reason: string | null; amount: number }[]) =>
      eachGroup(
        rows,
        (row) => row.reason?.trim() ?? '',
        (group) => ({
          alasan: group[0]!.reason?.trim() || undefined,
          jumlah: group.length,
          total: total(group, (row) => row.amount),
        }),
      );
    // alasan_batal covers cancelled and voided bills together, so its totals match the sum of both
    // amounts above.
    return {
      cancel_count: cancelled.length,
      cancel_amount: total(cancelled, (row) => row.amount),
      void_count: voided.length,
      void_amount: total(voided, (row) => row.amount),
      refund_count: allRefunds.length,
      refund_amount: total(allRefunds, (row) => row.amount),
      alasan_batal: reasons(lost),
      alasan_retur: reasons(allRefunds),
    };
  },
};
