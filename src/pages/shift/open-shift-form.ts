import { useQuery, useQueryClient } from '@tanstack/react-query';
import { useRef, useState } from 'react';
import { useNavigate } from 'react-router';
import { messageOf } from '@/lib/message-of';
import type { Approval } from '@/lib/people/approval';
import {
  ShiftMasihTerbukaDiPerangkatLain,
  type OtherDeviceDrawer,
} from '@/services/cash/other-device-drawer';
import {
  ACTIVE_SHIFT_KEY,
  activeShiftQuery,
  leftoverCashQuery,
  openOrdersQuery,
} from '@/services/cash/shift.queries';
import { getShiftById, openShift } from '@/services/cash/shift.service';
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
  const navigate = useNavigate();
  const cache = useQueryClient();
  const userId = useAuthStore((state) => state.currentUser?.id ?? '');
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  const setActiveShift = useActiveShiftStore((state) => state.setActiveShift);

  const [choice, setChoice] = useState<ShiftNameChoice>(() => defaultShiftName(new Date().getHours()));
  const [customName, setCustomName] = useState('');
  const [typedCash, setTypedCash] = useState<string | null>(null);
  const [notes, setNotes] = useState('');
  const [hasAccepted, setAccepted] = useState(false);
  const [error, setError] = useState('');
  const [otherDrawer, setOtherDrawer] = useState<OtherDeviceDrawer | null>(null);
  const [isBusy, setBusy] = useState(false);
  const isOpening = useRef(false);

  // An answer from before the last close would suggest the wrong cash and hide the orders handed on.
  const anew = { enabled: outletId !== '', refetchOnMount: 'always' } as const;
  const leftoverRead = useQuery({ ...leftoverCashQuery(outletId), ...anew });
  const ordersRead = useQuery({ ...openOrdersQuery(outletId), ...anew });
  const leftover = leftoverRead.isFetchedAfterMount ? (leftoverRead.data ?? null) : null;
  const orders = ordersRead.isFetchedAfterMount ? ordersRead.data : undefined;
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
      const id = await openShift({
        userId,
        outletId,
        name,
        openingCash: Number(openingCash),
        notes,
        terimaWarisan: hasAccepted,
        approvedBy,
      });
      const shift = await getShiftById(id);
      setOtherDrawer(null);
      // The remembered "none" would send the cashier straight back to this screen.
      cache.setQueryData(activeShiftQuery(userId, outletId).queryKey, shift);
      setActiveShift(shift);
      void cache.invalidateQueries({ queryKey: ACTIVE_SHIFT_KEY });
      void navigate('/pos', { replace: true });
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
