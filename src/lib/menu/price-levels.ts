/*
 * Decides which price level an order sells at, when another level needs a superior's approval, and
 * what a delivery partner demands of an order. A partner's level and payment method count only
 * when they are found in the lists passed in; otherwise the partner makes no demand.
 * checkDeliveryPartnerRules builds on those two lookups and gives the first refusal that applies.
 */
import type { OrderType } from '@/lib/order/order-values';
export interface PriceLevel {
  id: string;
  name: string;
  /** None: shared by all outlets. */
  outlet_id: string | null;
  is_default: number;
  khusus_member: number;
}

export interface DeliveryPartner {
  id: string;
  name: string;
  price_level_id: string | null;
  payment_method_id: string | null;
}

export function defaultPriceLevel<Level extends PriceLevel>(
  levels: readonly Level[],
  outletId: string,
): Level | null {
  const own = levels.filter((level) => level.outlet_id === outletId);
  const shared = levels.filter((level) => !level.outlet_id);
  // The outlet's own default wins over a shared one, and a marked default over an unmarked level.
  // Without any mark the outlet's first level is taken, then the first of the whole list, so the
  // result is null only when the list is empty.
  return (
    own.find((level) => level.is_default === 1) ??
    shared.find((level) => level.is_default === 1) ??
    own[0] ??
    levels[0] ??
    null
  );
}

export function isMemberOnlyLevel(levels: readonly PriceLevel[], levelId: string | null): boolean {
  return levels.some((level) => level.id === levelId && level.khusus_member === 1);
}

/** Selling at another level than the outlet's default needs a superior, except for those whose level it is. */
export function priceLevelNeedsApproval(
  levels: readonly PriceLevel[],
  outletId: string,
  levelId: string | null,
  partnerLevelId: string | null = null,
  memberPriceApplies = false,
): boolean {
  // Without levels there is nothing to deviate from.
  if (levels.length === 0) return false;
  if (levelId && levelId === partnerLevelId) return false;
  // The member's exemption covers only levels marked for members; any other level is still
  // compared with the default.
  if (memberPriceApplies && isMemberOnlyLevel(levels, levelId)) return false;
  // A null level differs from the default too, so it needs approval as soon as there are levels.
  return defaultPriceLevel(levels, outletId)?.id !== levelId;
}

export function partnerPriceLevel(
  partner: DeliveryPartner | null,
  levels: readonly PriceLevel[],
): string | null {
  // Without a partner, or with one that has no level, the search compares with undefined or null
  // and finds nothing.
  return levels.find((level) => level.id === partner?.price_level_id)?.id ?? null;
}

export function partnerPaymentMethod<Method extends { id: string }>(
  partner: DeliveryPartner | null,
  methods: readonly Method[],
): Method | null {
  return methods.find((method) => method.id === partner?.payment_method_id) ?? null;
}

export interface DeliveryPartnerCase {
  orderType: OrderType;
  priceLevelId: string | null;
  partner: DeliveryPartner | null;
  /** The partner with whom the bill was saved. */
  savedPartner: DeliveryPartner | null;
  levels: readonly PriceLevel[];
  defaultLevelId: string | null;
  methods: readonly { id: string }[];
  paymentMethodId: string | null;
  atPayment: boolean;
}

/** Why this order can't go with this partner, or nothing. */
export function checkDeliveryPartnerRules(of: DeliveryPartnerCase): string | null {
  const { partner, savedPartner } = of;
  if (partner && of.orderType !== 'delivery') return 'Mitra antar hanya untuk pesanan delivery.';
  const level = partnerPriceLevel(partner, of.levels);
  // The level must already be the partner's own; this check refuses and doesn't switch the level.
  if (partner && level && level !== of.priceLevelId) {
    return `Mitra ${partner.name} memakai level harganya sendiri. Pilih mitranya sebelum memasukkan barang.`;
  }
  // A bill saved with a partner at a special level keeps that partner: both removing and
  // exchanging it are refused. At the default level the partner may still change.
  if (savedPartner && of.priceLevelId !== of.defaultLevelId && partner?.id !== savedPartner.id) {
    return `Nota ini memakai harga khusus bersama ${savedPartner.name}, jadi mitranya tidak bisa diganti.`;
  }
  const method = partnerPaymentMethod(partner, of.methods);
  // Checked only at payment, so a bill can be saved before the method is chosen.
  if (of.atPayment && partner && method && method.id !== of.paymentMethodId) {
    return `Pesanan ${partner.name} dibayar lewat metode ${partner.name}, bukan metode lain.`;
  }
  return null;
}
