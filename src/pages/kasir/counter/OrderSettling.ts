import { useQuery } from '@tanstack/react-query';
import { useEffect, useMemo, useRef } from 'react';
import { resolveDefaultOrderMode } from '@/lib/shell/business-types';
import { isOwnerOrManager } from '@/lib/people/hak-akses';
import { activeOrderModes } from '@/lib/order/kasir';
import { defaultPriceLevel, isMemberOnlyLevel, priceLevelNeedsApproval } from '@/lib/menu/price-levels';
import { priceLevelsQuery, type PriceLevelRow } from '@/services/menu/price-level.service';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';
import { priceLevelApprover } from '@/services/order/bill/cart-content';
import { useCartStore } from '@/stores/cart.store';
import { useSalePartner } from '@/pages/kasir/checkout/use-sale-partner';

/**
 * Puts a fresh sale into the outlet's order mode and at its own prices, or at those of its partner. Shows
 * nothing: apart from the page, it follows the cart without drawing that anew.
 */
export function OrderSettling(): null {
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  const { data: levels } = useQuery(priceLevelsQuery(outletId));
  useModeSettling(levels !== undefined);
  useLevelSettling(outletId, levels);
  return null;
}

/** Whether a fresh sale has its price level yet. A line added earlier would need a superior to be sold. */
export function useIsLevelSettled() {
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  const levels = useQuery(priceLevelsQuery(outletId));
  const isUnset = useCartStore(
    (cart) => levels.data?.length !== 0 && !cart.priceLevelId && cart.items.length === 0 && !cart.isResumed,
  );
  return { levels, isSettled: levels.data !== undefined && !isUnset };
}

function useModeSettling(isReady: boolean): void {
  const activeSetting = useAppStore((state) => state.settings.mode_order_active);
  const defaultSetting = useAppStore((state) => state.settings.mode_order_default);
  const orderType = useCartStore((cart) => cart.orderType);
  const isBill = useCartStore((cart) => cart.isResumed);
  const isFresh = useCartStore((cart) => cart.items.length === 0) && !isBill;
  const isSettled = useRef(false);
  const modeAtFirst = useRef(orderType);
  const modes = useMemo(() => activeOrderModes(activeSetting), [activeSetting]);
  const fallback = resolveDefaultOrderMode(defaultSetting, modes);
  useEffect(() => {
    if (!isReady) return;
    const { tableId, setOrderType } = useCartStore.getState();
    const isOff = !modes.some((mode) => mode === orderType);
    // Whoever chose a mode before all was read keeps it.
    const isFirst = !isSettled.current && orderType === modeAtFirst.current;
    isSettled.current = true;
    const sale = { isBill, isFresh, isOff, isFirst, hasTable: tableId !== null };
    if (leavesItsMode(sale)) setOrderType(fallback);
  }, [isReady, modes, orderType, isBill, isFresh, fallback]);
}

/** Whether a sale goes over to the outlet's usual order mode. */
export function leavesItsMode(sale: {
  isBill: boolean;
  isFresh: boolean;
  /** The outlet no longer sells in its mode. */
  isOff: boolean;
  /** The cashier's screen has just opened. */
  isFirst: boolean;
  hasTable: boolean;
}): boolean {
  // With its mode, a saved bill would lose its table, or its partner and address.
  if (sale.isBill) return false;
  return sale.isFirst ? sale.isOff || (sale.isFresh && !sale.hasTable) : sale.isOff && sale.isFresh;
}

function useLevelSettling(outletId: string, levels: readonly PriceLevelRow[] | undefined): void {
  const user = useAuthStore((state) => state.currentUser);
  const { partnerLevelId } = useSalePartner();
  const isResumed = useCartStore((cart) => cart.isResumed);
  const isFresh = useCartStore((cart) => cart.items.length === 0) && !isResumed;
  const levelId = useCartStore((cart) => cart.priceLevelId);
  const pricesOf = useCartStore((cart) => cart.pricesOf);
  const hasPartner = useCartStore((cart) => cart.deliveryPartnerId !== null);
  const hasMember = useCartStore((cart) => cart.memberHarga !== null);
  const approver = useCartStore((cart) => priceLevelApprover(cart, user?.id));
  const maySetAny = isOwnerOrManager(user?.role ?? '');
  useEffect(() => {
    if (!levels) return;
    const isBorrowed = partnerLevelId !== null || pricesOf === 'partner';
    const isSettled = settlesItsLevel({ isBill: isResumed, isFresh, hasPartner, isBorrowed });
    const mayStay = maySetAny || approver !== null;
    const next = isSettled
      ? freshPriceLevel({ levels, outletId, levelId, partnerLevelId, hasMember, mayStay, isBorrowed })
      : levelId;
    const { setPriceLevel, notePricesOf } = useCartStore.getState();
    if (next !== levelId) setPriceLevel(next);
    // Also where an owner has given them to nobody by name.
    const isForMember = !isResumed && isMemberOnlyLevel(levels, next);
    const isPartners = partnerLevelId !== null || (isBorrowed && !isSettled);
    const whose = isPartners ? 'partner' : isForMember ? 'member' : null;
    if (whose !== pricesOf) notePricesOf(whose);
  }, [
    levels,
    isResumed,
    isFresh,
    hasPartner,
    outletId,
    levelId,
    pricesOf,
    partnerLevelId,
    hasMember,
    approver,
    maySetAny,
  ]);
}

/** Whether a sale's price level may still change: once dishes are chosen, only when it has lost its partner. */
export function settlesItsLevel(sale: {
  isBill: boolean;
  isFresh: boolean;
  hasPartner: boolean;
  /** The price level came with a partner. */
  isBorrowed: boolean;
}): boolean {
  return sale.isFresh || (sale.isBorrowed && !sale.hasPartner && !sale.isBill);
}

/** The price level that a sale starts with: what the sale before it was allowed is not for this one. */
export function freshPriceLevel({
  levels,
  outletId,
  levelId,
  partnerLevelId,
  hasMember,
  mayStay,
  isBorrowed,
}: {
  levels: readonly PriceLevelRow[];
  outletId: string;
  /** As the cart has it. */
  levelId: string | null;
  partnerLevelId: string | null;
  hasMember: boolean;
  /** Whoever sells may use any level, or was allowed this one. */
  mayStay: boolean;
  /** The price level came with a partner. */
  isBorrowed: boolean;
}): string | null {
  if (partnerLevelId) return partnerLevelId;
  const own = defaultPriceLevel(levels, outletId)?.id ?? null;
  if (isBorrowed || !own || !levels.some(({ id }) => id === levelId)) return own;
  const isAllowed = mayStay || !priceLevelNeedsApproval(levels, outletId, levelId, null, hasMember);
  return isAllowed ? levelId : own;
}
