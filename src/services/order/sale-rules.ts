/*
 * Judges a sale before it is written: whether the delivery partner suits the order, whether this
 * person or member may sell at the chosen price level, and whether fractional quantities are
 * allowed for the items. Each check reads the rows it needs at the moment it is called and refuses
 * by throwing an Error with a message in Indonesian. The partner check and the level check share
 * one lookup of active partners. The level check is the one that gives something back: a record
 * for the audit trail, or null when there is nothing to note.
 */
import type { OrderType } from '@/lib/order/order-values';
import { readOutlet } from '@/db/current-outlet';
import { getFirst, query } from '@/db/database';
import type { Tables } from '@/db/rows';
import { marks } from '@/db/statements';
import type { CartLine } from '@/lib/order/cart-line';
import {
  checkDeliveryPartnerRules,
  defaultPriceLevel,
  isMemberOnlyLevel,
  partnerPriceLevel,
  priceLevelNeedsApproval,
  type DeliveryPartner,
} from '@/lib/menu/price-levels';
import type { Approval } from '@/lib/people/approval';
import { isSuperior } from '@/lib/people/hak-akses';
import { isMeasureUnit, isValidQty, toMilli } from '@/lib/money/quantity';
import { userMay } from '@/services/accounts/rights/person';
import { listPriceLevels } from '@/services/menu/price-level.service';
import { findUnchangedSavedLines } from './saved-lines';

/** The member whose membership unlocks a price level of their own. */
export interface PriceMember {
  /**
   * A 'loyalty' member is looked up in the database before the level opens, while an 'arena'
   * member is accepted as given; see `validMember`.
   */
  jenis: 'loyalty' | 'arena';
  id: string;
  nama: string;
}

export interface DeliveryPartnerRequest {
  outletId: string;
  orderType: OrderType;
  priceLevelId: string | null;
  partnerId: string | null;
  savedPartnerId?: string | null;
  paymentMethodId?: string | null;
  atPayment: boolean;
}

/**
 * Reads the price levels, both partners and the enabled payment methods, then leaves the decision
 * to `checkDeliveryPartnerRules`, whose text, if there is one, becomes the error.
 */
export async function assertDeliveryPartnerRules(request: DeliveryPartnerRequest): Promise<void> {
  const { outletId, orderType, priceLevelId, partnerId, atPayment } = request;
  const savedPartnerId = request.savedPartnerId ?? null;
  // A bill that has a saved partner goes on even when none is requested now, so taking the partner
  // off a bill is judged too.
  if (!partnerId && !savedPartnerId) return;
  const levels = await listPriceLevels(outletId);
  // Read without regard to outlet or active flag, unlike `activePartner`. A null id matches no
  // row, because `id = NULL` is never true in SQL.
  const savedPartner = await getFirst<Tables['delivery_partners']>(
    'SELECT * FROM delivery_partners WHERE id = ?',
    [savedPartnerId],
  );
  // A partner switched off after the bill was saved stays valid for that bill.
  const partner =
    (await activePartner(partnerId, outletId)) ?? (partnerId === savedPartnerId ? savedPartner : null);
  // Without a requested id `partner` is null and the rules still run. An id that is neither active
  // here nor the bill's own saved partner stops the sale.
  if (partnerId && !partner) throw new Error('Mitra antar tidak ditemukan atau sudah nonaktif.');
  const refusal = checkDeliveryPartnerRules({
    orderType,
    priceLevelId,
    partner,
    savedPartner,
    levels,
    defaultLevelId: defaultPriceLevel(levels, outletId)?.id ?? null,
    methods: await enabledProviders(outletId),
    paymentMethodId: request.paymentMethodId ?? null,
    atPayment,
  });
  if (refusal) throw new Error(refusal);
}

export interface PriceLevelRequest {
  priceLevelId: string | null;
  outletId: string;
  userId: string;
  approvedBy: Approval | null;
  member: PriceMember | null;
  partnerId: string | null;
  orderType: OrderType;
}

/** What the audit trail keeps of a sale at another level than the default. */
export interface PriceLevelRecord {
  levelId: string | null;
  nama: string;
  approvedBy: Approval | null;
  /**
   * Present when a valid membership opened the level without approval; `approvedBy` is then null.
   */
  member?: PriceMember;
}

/**
 * Tries the cheap ways to allow a level first: no approval needed, the partner's own level, or a
 * valid membership. What is left needs a superior, either the user or the approver.
 */
export async function periksaLevelHargaNota(request: PriceLevelRequest): Promise<PriceLevelRecord | null> {
  const { priceLevelId, outletId, userId, approvedBy } = request;
  const levels = await listPriceLevels(outletId);
  const level = levels.find(({ id }) => id === priceLevelId);
  // A null id passes here with `level` undefined, which is why the records below carry a fallback
  // name.
  if (priceLevelId && !level) {
    throw new Error(
      'Level harga di keranjang ini sudah tidak aktif atau bukan milik outlet ini. Kosongkan keranjang lalu masukkan lagi barangnya supaya harganya mengikuti level yang berlaku.',
    );
  }
  // A partner id left on an order that is not a delivery has no influence on the level.
  const partner = request.orderType === 'delivery' ? await activePartner(request.partnerId, outletId) : null;
  const member = isMemberOnlyLevel(levels, priceLevelId) ? await validMember(request.member) : null;
  const partnerLevel = partnerPriceLevel(partner, levels);
  if (!priceLevelNeedsApproval(levels, outletId, priceLevelId, partnerLevel, member !== null)) {
    // Without a member this yields null, so the caller writes no audit entry for the level.
    return member && { levelId: priceLevelId, nama: level?.name ?? 'Harga member', approvedBy: null, member };
  }
  if (!(await userMay(userId, isSuperior))) {
    if (!approvedBy) throw new Error('Level harga selain level bawaan butuh persetujuan manager atau owner.');
    if (!(await userMay(approvedBy, isSuperior))) {
      throw new Error('Penyetuju level harga harus manager atau owner yang aktif.');
    }
  }
  return { levelId: priceLevelId, nama: level?.name ?? 'Harga dasar', approvedBy };
}

/** A fraction may be sold only of what is sold by weight or length. */
export async function periksaPecahanKeranjang(
  cart: readonly CartLine[],
  knownUnchanged?: ReadonlySet<string>,
): Promise<void> {
  // Lines with a unit are checked even at a whole quantity, because the item may since have
  // changed to sale by piece. A line of 2 without a unit is skipped, one of 1.5 is not.
  const lines = cart.filter((line) => line.satuan || !Number.isInteger(line.quantity));
  if (lines.length === 0) return;
  // A caller that has already compared the cart can hand over the result and spare the query.
  const unchanged = knownUnchanged ?? (await findUnchangedSavedLines(cart));
  const ids = [...new Set(lines.map((line) => line.menu_item_id))];
  const items = await query<Pick<Tables['menu_items'], 'id' | 'name' | 'is_bundle' | 'jual_pecahan'>>(
    `SELECT id, name, is_bundle, jual_pecahan FROM menu_items WHERE id IN (${marks(ids)})`,
    ids,
  );
  const byId = new Map(items.map((item) => [item.id, item]));
  for (const line of lines) {
    const refusal = fractionRefusal(line, byId.get(line.menu_item_id), unchanged.has(line.line_id));
    if (refusal) throw new Error(refusal);
  }
}

/**
 * Returns the first reason to refuse, or null. The order matters: a changed weight on an item now
 * sold by piece must be caught before whole quantities are let through.
 */
function fractionRefusal(
  line: CartLine,
  item: Pick<Tables['menu_items'], 'name' | 'is_bundle' | 'jual_pecahan'> | undefined,
  isUnchanged: boolean,
): string | null {
  if (!item) return `Menu "${line.name}" tidak ditemukan.`;
  if (line.satuan && !isMeasureUnit(line.satuan)) return `Satuan "${item.name}" tidak dikenal.`;
  const saved = line.jumlah_tersimpan;
  const byPiece = item.jual_pecahan !== 1;
  // With 0.75 stored for such an item, a cart quantity of 0.75 passes this check, while 0.5 or 1
  // is refused. Lines without a stored quantity are left to the checks below.
  if (line.satuan && byPiece && saved !== undefined && toMilli(saved) !== toMilli(line.quantity)) {
    return `"${item.name}" kini dijual per buah. Barisnya hanya bisa dihapus, beratnya tidak bisa diubah.`;
  }
  if (Number.isInteger(line.quantity)) return null;
  if (!line.satuan || !isValidQty(line.quantity, line.satuan)) {
    return `Jumlah "${item.name}" tidak sah. Paling banyak 3 angka di belakang koma.`;
  }
  if (item.is_bundle === 1) return `Paket "${item.name}" dijual per paket, jumlahnya harus bilangan bulat.`;
  // A stored fraction that has not been changed is still accepted after the item went over to sale
  // by piece.
  if (byPiece && !isUnchanged) return `"${item.name}" dijual per buah, jumlahnya harus bilangan bulat.`;
  return null;
}

/**
 * Accepts a null id, which finds no row, so callers need no check of their own.
 */
async function activePartner(partnerId: string | null, outletId: string): Promise<DeliveryPartner | null> {
  return getFirst<DeliveryPartner>(
    'SELECT * FROM delivery_partners WHERE id = ? AND outlet_id = ? AND is_active = 1',
    [partnerId, outletId],
  );
}

async function enabledProviders(outletId: string): Promise<Tables['payment_methods'][]> {
  const outlet = await readOutlet(outletId);
  // Keeps the kinds whose outlet flag is exactly 1; a missing outlet enables none of them.
  const enabled = (['qris', 'edc', 'transfer'] as const).filter((kind) => outlet?.[`payment_${kind}`] === 1);
  return query<Tables['payment_methods']>(
    `SELECT * FROM payment_methods WHERE is_active = 1
       AND settlement_type IN (${marks(enabled)})`,
    enabled,
  );
}

/**
 * A loyalty row with no active flag counts as active. The result is built from three named fields,
 * so nothing else on the request reaches the audit record.
 */
async function validMember(member: PriceMember | null): Promise<PriceMember | null> {
  if (!member) return null;
  const { jenis, id, nama } = member;
  if (jenis === 'arena') return { jenis, id, nama };
  const active = await getFirst('SELECT 1 FROM loyalty_members WHERE id = ? AND COALESCE(is_active, 1) = 1', [
    id,
  ]);
  return active ? { jenis, id, nama } : null;
}
