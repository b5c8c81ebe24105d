/*
 * Decides whether a sale may keep its price level, its delivery partner and its fractional
 * quantities. The checks query nothing: the caller reads the facts or the menu beforehand and
 * hands them in with the request, so an answer is only as fresh as those facts. A refusal is
 * thrown as an error with a message for the cashier. The three checks do not depend on one
 * another, and only the one for price levels returns something, namely what the audit trail should
 * keep.
 */
import type { OrderType } from '@/lib/order/order-values';
import type { Tables } from '@/db/rows';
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
import { may } from '@/services/accounts/rights/person';
import type { MenuFacts } from '@/services/order/ground/menu-facts';
import type { SaleFacts } from '@/services/order/ground/sale-facts';

/** The member whose membership unlocks a price level of their own. */
export interface PriceMember {
  jenis: 'loyalty' | 'arena';
  id: string;
  nama: string;
}

type PartnerFacts = Pick<SaleFacts, 'outlet' | 'levels' | 'partners' | 'providers'>;

export interface DeliveryPartnerRequest {
  outletId: string;
  orderType: OrderType;
  priceLevelId: string | null;
  partnerId: string | null;
  /**
   * The partner already stored on the bill. Leaving it out means the same as null: no partner was
   * saved.
   */
  savedPartnerId?: string | null;
  paymentMethodId?: string | null;
  /**
   * False while a bill is only kept open, when a partner's own payment method is not yet demanded.
   */
  atPayment: boolean;
}

/**
 * Finds the partner asked for and the one saved, then leaves the verdict to
 * checkDeliveryPartnerRules. A request that drops the saved partner still goes through those
 * rules, with partner as null. Only a bill that has no partner now and had none before is let
 * through at once.
 */
export function assertDeliveryPartnerRules(facts: PartnerFacts, request: DeliveryPartnerRequest): void {
  const { outletId, orderType, priceLevelId, partnerId, atPayment } = request;
  const savedPartnerId = request.savedPartnerId ?? null;
  if (!partnerId && !savedPartnerId) return;
  const { levels } = facts;
  const savedPartner = facts.partners.get(savedPartnerId ?? '') ?? null;
  // A partner switched off after the bill was saved stays valid for that bill.
  const partner =
    activePartner(facts, partnerId, outletId) ?? (partnerId === savedPartnerId ? savedPartner : null);
  if (partnerId && !partner) throw new Error('Mitra antar tidak ditemukan atau sudah nonaktif.');
  const refusal = checkDeliveryPartnerRules({
    orderType,
    priceLevelId,
    partner,
    savedPartner,
    levels,
    defaultLevelId: defaultPriceLevel(levels, outletId)?.id ?? null,
    methods: enabledProviders(facts),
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
  member?: PriceMember;
}

/**
 * Returns null when the level needs neither approval nor a note, and a record when a member, a
 * superior or an approval made it possible. Take "grosir" sold by a cashier: on a delivery by a
 * partner with that level the result is null, while on a takeaway order it throws unless a
 * superior approved.
 */
export function periksaLevelHargaNota(
  facts: Pick<SaleFacts, 'levels' | 'partners' | 'members' | 'person'>,
  request: PriceLevelRequest,
): PriceLevelRecord | null {
  const { priceLevelId, outletId, userId, approvedBy } = request;
  const { levels, person } = facts;
  const level = levels.find(({ id }) => id === priceLevelId);
  // Only an id that is not found is refused here. A null id stands for the base price and goes on
  // to the question of approval.
  if (priceLevelId && !level) {
    throw new Error(
      'Level harga di keranjang ini sudah tidak aktif atau bukan milik outlet ini. Kosongkan keranjang lalu masukkan lagi barangnya supaya harganya mengikuti level yang berlaku.',
    );
  }
  // The partner's level excuses a sale only when he really delivers it, so his id on another type
  // of order counts for nothing.
  const partner = request.orderType === 'delivery' ? activePartner(facts, request.partnerId, outletId) : null;
  const member = isMemberOnlyLevel(levels, priceLevelId) ? validMember(facts, request.member) : null;
  const partnerLevel = partnerPriceLevel(partner, levels);
  if (!priceLevelNeedsApproval(levels, outletId, priceLevelId, partnerLevel, member !== null)) {
    // A member price needs no approval but is still recorded, together with the member who
    // unlocked it. Without a member this yields null.
    return member && { levelId: priceLevelId, nama: level?.name ?? 'Harga member', approvedBy: null, member };
  }
  // A superior who sells needs no second person, so the record may carry a null approvedBy. For
  // anyone else the approver is held to the same test, and a cashier's approval fails it.
  if (!may(person(userId), isSuperior)) {
    if (!approvedBy) throw new Error('Level harga selain level bawaan butuh persetujuan manager atau owner.');
    if (!may(person(approvedBy), isSuperior)) {
      throw new Error('Penyetuju level harga harus manager atau owner yang aktif.');
    }
  }
  return { levelId: priceLevelId, nama: level?.name ?? 'Harga dasar', approvedBy };
}

/** A fraction may be sold only of what is sold by weight or length. */
export function periksaPecahanKeranjang(
  cart: readonly CartLine[],
  menu: MenuFacts,
  unchanged: ReadonlySet<string> = new Set(),
): void {
  // Whole numbers without a unit are passed over, so two pieces need no menu item here. A line
  // with a unit is checked even at a whole number, because its weight may have been changed.
  for (const line of cart.filter(({ satuan, quantity }) => satuan || !Number.isInteger(quantity))) {
    const item = menu.items.get(line.menu_item_id);
    const refusal = fractionRefusal(line, item, unchanged.has(line.line_id));
    if (refusal) throw new Error(refusal);
  }
}

/**
 * The order of the tests matters. The comparison with the saved quantity must come before whole
 * numbers are let through, or a saved 1.5 kg could become 2 kg on an item now sold by the piece.
 */
function fractionRefusal(
  line: CartLine,
  item: Pick<Tables['menu_items'], 'name' | 'is_bundle' | 'jual_pecahan'> | undefined,
  isUnchanged: boolean,
): string | null {
  // A line that is unchanged since it was saved stays payable even when its item has left the
  // menu.
  if (!item) return isUnchanged ? null : `Menu "${line.name}" tidak ditemukan.`;
  if (line.satuan && !isMeasureUnit(line.satuan)) return `Satuan "${item.name}" tidak dikenal.`;
  const saved = line.jumlah_tersimpan;
  const byPiece = item.jual_pecahan !== 1;
  if (line.satuan && byPiece && saved !== undefined && toMilli(saved) !== toMilli(line.quantity)) {
    return `"${item.name}" kini dijual per buah. Barisnya hanya bisa dihapus, beratnya tidak bisa diubah.`;
  }
  if (Number.isInteger(line.quantity)) return null;
  if (!line.satuan || !isValidQty(line.quantity, line.satuan)) {
    return `Jumlah "${item.name}" tidak sah. Paling banyak 3 angka di belakang koma.`;
  }
  if (item.is_bundle === 1) return `Paket "${item.name}" dijual per paket, jumlahnya harus bilangan bulat.`;
  // Reached with a valid fraction of a known unit. Only an unchanged saved line may still have one
  // on an item sold by the piece.
  if (byPiece && !isUnchanged) return `"${item.name}" dijual per buah, jumlahnya harus bilangan bulat.`;
  return null;
}

function activePartner(
  { partners }: Pick<SaleFacts, 'partners'>,
  partnerId: string | null,
  outletId: string,
): DeliveryPartner | null {
  const partner = partners.get(partnerId ?? '');
  return partner?.outlet_id === outletId && partner.is_active === 1 ? partner : null;
}

/**
 * Keeps the payment methods whose settlement type the outlet has switched on. With payment_qris at
 * 1 and the other two at 0, only methods of type "qris" remain; without an outlet none do.
 */
function enabledProviders({ outlet, providers }: PartnerFacts): Tables['payment_methods'][] {
  const enabled = (['qris', 'edc', 'transfer'] as const).filter((kind) => outlet?.[`payment_${kind}`] === 1);
  return providers.filter(({ settlement_type }) => enabled.some((kind) => kind === settlement_type));
}

function validMember(
  { members }: Pick<SaleFacts, 'members'>,
  member: PriceMember | null,
): PriceMember | null {
  if (!member) return null;
  const { jenis, id, nama } = member;
  const stored = members.get(id);
  // A loyalty member needs a stored row that is not switched off, while an arena member needs no
  // row here. The result is built from three fields, so anything else on the object passed in
  // stays out of the audit record.
  return jenis === 'arena' || (stored && stored.is_active !== 0) ? { jenis, id, nama } : null;
}
