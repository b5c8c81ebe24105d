import { useQuery } from '@tanstack/react-query';
import { useRef, useState } from 'react';
import { messageOf } from '@/lib/message-of';
import type { Approval } from '@/lib/people/approval';
import {
  ShiftMasihTerbukaDiPerangkatLain,
  type OtherDeviceDrawer,
} from '@/services/cash/other-device-drawer';
import { leftoverCashQuery } from '@/services/cash/shift.queries';
import { openOrdersQuery } from '@/services/order/open-orders.queries';
import { openShift } from '@/services/shift/open-shift';
import { useActiveShiftStore } from '@/stores/active-shift.store';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';

export const SHIFT_NAMES = ['Pagi', 'Siang', 'Malam'] as const;
export type ShiftNameChoice = (typeof SHIFT_NAMES)[number] | 'Custom';

export function defaultShiftName(hour: number): (typeof SHIFT_NAMES)[number] {
  if (hour >= 4 && hour <= 10) return 'Pagi';
  return hour >= 11 && hour <= 16 ? 'Siang' : 'Malam';
}

/** What the cashier states before the drawer opens, and the opening itself. */
export function useOpenShiftForm() {
  const userId = useAuthStore((state) => state.currentUser?.id ?? '');
  const outletId = useAppStore((state) => state.outlet?.id ?? '');

  const [choice, setChoice] = useState<ShiftNameChoice>(() => defaultShiftName(new Date().getHours()));
  const [customName, setCustomName] = useState('');
  const [typedCash, setTypedCash] = useState<string | null>(null);
  const [notes, setNotes] = useState('');
  const [hasAccepted, setAccepted] = useState(false);
  const [error, setError] = useState('');
  const [otherDrawer, setOtherDrawer] = useState<OtherDeviceDrawer | null>(null);
  const [isBusy, setBusy] = useState(false);
  const isOpening = useRef(false);

  const isReady = outletId !== '';
  const leftoverRead = useQuery({ ...leftoverCashQuery(outletId), enabled: isReady });
  const ordersRead = useQuery({ ...openOrdersQuery(outletId), enabled: isReady });
  // An answer from before the last close would suggest the wrong cash and hide the orders handed on.
  const leftover = leftoverRead.isFetching ? null : (leftoverRead.data ?? null);
  const orders = ordersRead.isFetching ? undefined : ordersRead.data;
  const inheritedCount = orders?.filter((order) => order.warisan === 1).length ?? 0;

  const name = choice === 'Custom' ? customName.trim() : choice;
  const openingCash = typedCash ?? (leftover ? String(leftover.jumlah) : '');
  const canOpen =
    name !== '' &&
    userId !== '' &&
    outletId !== '' &&
    !isBusy &&
    orders !== undefined &&
    (inheritedCount === 0 || hasAccepted);

  const submitOpenShift = async (approvedBy: Approval | null = null) => {
    // State changes only with the next render; a second tap may come before it.
    if (!canOpen || isOpening.current) return;
    isOpening.current = true;
    setBusy(true);
    setError('');
    try {
      await openShift({
        userId,
        outletId,
        name,
        openingCash: Number(openingCash),
        notes,
        terimaWarisan: hasAccepted,
        approvedBy,
      });
      setOtherDrawer(null);
      // The screen leads on to the counter as soon as the shift is known.
      await useActiveShiftStore.getState().reload();
    } catch (failure) {
      if (failure instanceof ShiftMasihTerbukaDiPerangkatLain) setOtherDrawer(failure.shift);
      else setError(messageOf(failure));
    } finally {
      isOpening.current = false;
      setBusy(false);
    }
  };

  return {
    choice,
    setChoice,
    customName,
    setCustomName,
    openingCash,
    setOpeningCash: setTypedCash,
    notes,
    setNotes,
    hasAccepted,
    setAccepted,
    error: error || (ordersRead.isError ? 'Pesanan yang belum dibayar belum bisa dibaca.' : ''),
    otherDrawer,
    isBusy,
    canOpen,
    leftover,
    orders: orders ?? [],
    inheritedCount,
    submitOpenShift,
  };
}
