/*
 * Reads, checks and writes an outlet's delivery partners, and totals the delivery money that is
 * still open. The query options wrap the readers for React Query, while saving runs its checks
 * first and then sends one insert or update. Partners are never deleted here: a flag on the row
 * switches them off, and the cashier's list leaves those rows out.
 */
import { queryOptions } from '@tanstack/react-query';
import { getFirst, query, runBatch } from '@/db/database';
import type { Tables } from '@/db/rows';
import { insertRow, updateRow } from '@/db/statements';
import { nowIso } from '@/lib/time';
import { newId } from '@/lib/uuid';
import { listPriceLevels } from '@/services/menu/price-level.service';

/** The partners whom a cashier can choose now. */
export const activePartnersQuery = (outletId: string) =>
  queryOptions({
    queryKey: ['delivery-partners-active', outletId],
    queryFn: () => listDeliveryPartners(outletId),
    enabled: outletId !== '',
  });

/** All partners, those that are switched off too. */
export const allPartnersQuery = (outletId: string) =>
  queryOptions({
    queryKey: ['delivery-partners', outletId],
    queryFn: () => listDeliveryPartners(outletId, true),
  });

export const partnerCodTotalQuery = (outletId: string) =>
  queryOptions({
    queryKey: ['cod-outstanding', outletId],
    queryFn: () => deliveryPartnerCodTotal(outletId),
  });

export function listDeliveryPartners(
  outletId: string,
  withInactive = false,
): Promise<Tables['delivery_partners'][]> {
  // The flag only picks between two fixed pieces of SQL, while the outlet's id travels as a bound
  // value. By default just the rows with is_active = 1 come back.
  return query(
    `SELECT * FROM delivery_partners WHERE outlet_id = ?${withInactive ? '' : ' AND is_active = 1'} ORDER BY name`,
    [outletId],
  );
}

export interface DeliveryPartnerInput {
  /** None for a new partner. */
  id?: string;
  outletId: string;
  name: string;
  phone: string | null;
  commissionPct: number;
  /** Null takes the price level away; left out, it stays. */
  priceLevelId?: string | null;
  /** Likewise. */
  paymentMethodId?: string | null;
}

export async function saveDeliveryPartner(input: DeliveryPartnerInput): Promise<void> {
  // Throws before anything is written, so a refused partner leaves the table as it was.
  await assertPartnerValid(input);
  const now = nowIso();
  // A phone of blanks trims to an empty text and becomes null. The two ids are handed on as they
  // came, because undefined and null mean different things to an update: leave the column, or
  // clear it.
  const row = {
    name: input.name.trim(),
    phone: input.phone?.trim() || null,
    commission_pct: input.commissionPct,
    price_level_id: input.priceLevelId,
    payment_method_id: input.paymentMethodId,
  };
  const { id, outletId } = input;
  // The id decides between edit and creation. An edit sends neither outlet_id nor is_active, so
  // saving a partner that is switched off does not switch it on again; a new one starts active.
  await runBatch([
    id
      ? updateRow('delivery_partners', id, row)
      : insertRow('delivery_partners', {
          ...row,
          id: newId(),
          outlet_id: outletId,
          is_active: 1,
          created_at: now,
        }),
  ]);
}

export function setDeliveryPartnerActive(id: string, isActive: boolean): Promise<void> {
  // The column holds 1 or 0, and the partner list compares it with 1.
  const changes = { is_active: isActive ? 1 : 0 };
  return runBatch([updateRow('delivery_partners', id, changes)]);
}

/** What was typed as the percentage, with a comma or a point; nothing readable is no commission. */
export function parseCommissionPct(typed: string): number {
  // "12,5" becomes "12.5" and gives 12.5, while "abc" gives NaN and so 0. A negative number comes
  // through unchanged; assertPartnerValid refuses it on saving.
  return Number.parseFloat(typed.replace(',', '.')) || 0;
}

/** Money that guests have paid and couriers still hold. */
export async function deliveryPartnerCodTotal(outletId: string): Promise<number> {
  // Counts what is left of each open receivable: an amount of 50,000 with 20,000 paid adds 30,000.
  // The join keeps only delivery orders that name a partner.
  const row = await getFirst<{ total: number | null }>(
    `SELECT SUM(piutang.amount - piutang.paid_amount) AS total FROM receivables AS piutang
     JOIN orders AS nota ON nota.id = piutang.order_id
     WHERE piutang.outlet_id = ? AND piutang.status = 'open'
       AND nota.order_type = 'delivery' AND nota.delivery_partner_id IS NOT NULL`,
    [outletId],
  );
  // SUM over no rows is null, which here means that nothing is outstanding.
  return row?.total ?? 0;
}

async function assertPartnerValid(input: DeliveryPartnerInput): Promise<void> {
  const { outletId, commissionPct, priceLevelId, paymentMethodId } = input;
  if (!input.name.trim()) throw new Error('Nama mitra wajib diisi.');
  // Asked as "not within the range" so that NaN is refused too: every comparison with it is false,
  // and a test for below 0 or above 100 would let it pass.
  if (!(commissionPct >= 0 && commissionPct <= 100)) {
    throw new Error('Komisi harus antara 0 dan 100 persen.');
  }
  // Null and undefined both skip this check, since neither names a level to look up.
  if (priceLevelId) {
    const levels = await listPriceLevels(outletId);
    if (!levels.some(({ id }) => id === priceLevelId)) {
      throw new Error('Level harga mitra tidak ditemukan atau sudah nonaktif.');
    }
  }
  if (paymentMethodId) {
    // A method without an outlet counts for every outlet; one that belongs to another outlet is
    // treated as not found.
    const method = await getFirst<{ settlement_type: string }>(
      `SELECT settlement_type FROM payment_methods
       WHERE id = ? AND (outlet_id = ? OR outlet_id IS NULL) AND is_active = 1`,
      [paymentMethodId, outletId],
    );
    if (!method) throw new Error('Metode bayar mitra tidak ditemukan atau sudah nonaktif.');
    if (['cash', 'credit'].includes(method.settlement_type)) {
      throw new Error('Metode bayar mitra harus berjenis QRIS, EDC atau Transfer.');
    }
  }
}
