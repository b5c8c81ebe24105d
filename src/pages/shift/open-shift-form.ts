import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { useSave } from '@/components/use-save';
import { useSettled } from '@/components/use-settled';
import { useWithApproval } from '@/components/use-with-approval';
import type { Approval } from '@/lib/people/approval';
import {
  ShiftMasihTerbukaDiPerangkatLain,
  type OtherDeviceDrawer,
} from '@/services/cash/other-device-drawer';
import { drawersHereQuery, lastCloseQuery, wrongDateQuery } from '@/services/cash/shift.queries';
import { forgetWrongDate } from '@/services/cash/wrong-date';
import { openOrdersQuery } from '@/services/order/lists/open-orders.queries';
import { openShift } from '@/services/shift/open-shift';
import { useActiveShiftStore } from '@/stores/active-shift.store';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';
import { useDraft } from '@/stores/drafts.store';

export const SHIFT_NAMES = ['Pagi', 'Siang', 'Malam'] as const;
export type ShiftNameChoice = (typeof SHIFT_NAMES)[number] | 'Custom';

export function defaultShiftName(hour: number): (typeof SHIFT_NAMES)[number] {
  if (hour >= 4 && hour <= 10) return 'Pagi';
  return hour >= 11 && hour <= 16 ? 'Siang' : 'Malam';
}

interface Entries {
  /** Null for the usual one at this hour. */
  choice: ShiftNameChoice | null;
  customName: string;
  /** Digits, null for what was left in the drawer. */
  cash: string | null;
  notes: string;
  /** When the drawer had last been closed and who still sold from it, as far as that was known. */
  drawer?: string;
}
const NOTHING: Entries = { choice: null, customName: '', cash: null, notes: '' };

/** What the cashier states before the drawer opens, and the opening itself. */
export function useOpenShiftForm() {
  const userId = useAuthStore((state) => state.currentUser?.id ?? '');
  const outletId = useAppStore((state) => state.outlet?.id ?? '');

  const [usualName] = useState(() => defaultShiftName(new Date().getHours()));
  const [draft, setDraft] = useDraft<Entries>(`buka ${outletId}`);
  const [acceptedCount, setAcceptedCount] = useState(0);
  const [otherDrawer, setOtherDrawer] = useState<OtherDeviceDrawer | null>(null);
  const { withApproval, pinPad } = useWithApproval();

  const isReady = outletId !== '';
  const lastCloseRead = useQuery({ ...lastCloseQuery(outletId), enabled: isReady });
  const drawersRead = useQuery({ ...drawersHereQuery(outletId), enabled: isReady });
  const { data: wrongDate } = useQuery(wrongDateQuery);
  const ordersRead = useQuery({ ...openOrdersQuery(outletId), enabled: isReady });
  // An answer from before the last close would suggest the wrong cash and hide the orders handed on.
  const lastClose = useSettled(lastCloseRead);
  const openDrawers = useSettled(drawersRead)?.filter((drawer) => drawer.user_id !== userId);
  // Whoever still sells from the drawer has changed what the last close left in it.
  const isShared = openDrawers !== undefined && openDrawers.length > 0;
  const leftover = isShared ? null : openDrawers && lastClose?.left;
  const orders = useSettled(ordersRead);
  const inheritedCount = orders?.filter((order) => order.warisan === 1).length ?? 0;
  // A sync may bring more, which nobody has declared to have received.
  const hasAccepted = inheritedCount > 0 && acceptedCount >= inheritedCount;

  // Since it was opened or closed again, the drawer holds other money than was typed before.
  const drawer =
    lastClose === undefined || !openDrawers
      ? undefined
      : [lastClose.left?.ditutup, ...openDrawers.map(({ id }) => id)].join(' ');
  const isOutdated = (draft?.drawer ?? drawer) !== (drawer ?? draft?.drawer);
  const entries = draft && !isOutdated ? draft : NOTHING;
  const enter = (changes: Partial<Entries>) => setDraft(() => ({ ...entries, drawer, ...changes }));
  const { customName, cash: typedCash, notes } = entries;
  const choice = entries.choice ?? usualName;
  const name = choice === 'Custom' ? customName.trim() : choice;
  const openingCash = typedCash ?? (leftover ? String(leftover.jumlah) : '');
  const isUnknown = isShared || (lastClose?.wasClosed === true && !lastClose.left);
  const mustCount = isUnknown && openingCash === '';
  const missing = whatIsMissing({ name, mustAccept: inheritedCount > 0 && !hasAccepted, mustCount });
  const canOpen =
    missing === null &&
    userId !== '' &&
    outletId !== '' &&
    orders !== undefined &&
    // Until the cash left is known, an empty field isn't Rp 0.
    (typedCash !== null || leftover !== undefined);

  const open = (approvedBy: Approval | null) =>
    openShift({
      userId,
      outletId,
      name,
      openingCash: Number(openingCash),
      notes,
      terimaWarisan: hasAccepted,
      approvedBy,
    });
  const opening = useSave(async (way: 'alone' | 'with-superior') => {
    try {
      await (way === 'alone' ? open(null) : withApproval(open));
      // The screen leads on to the counter as soon as the shift is known.
      await useActiveShiftStore.getState().reload();
      setDraft(() => undefined);
      if (wrongDate) await forgetWrongDate(wrongDate);
    } catch (failure) {
      // The cashier had better close that one; a superior is asked only where this can't be done.
      if (!(failure instanceof ShiftMasihTerbukaDiPerangkatLain)) throw failure;
      setOtherDrawer(failure.shift);
    }
  });
  return {
    choice,
    setChoice: (next: ShiftNameChoice) => enter({ choice: next }),
    customName,
    setCustomName: (text: string) => enter({ customName: text }),
    openingCash,
    setOpeningCash: (digits: string) => enter({ cash: digits }),
    notes,
    setNotes: (text: string) => enter({ notes: text }),
    hasAccepted,
    setAccepted: (on: boolean) => setAcceptedCount(on ? inheritedCount : 0),
    error:
      opening.error ||
      (ordersRead.isError ? 'Daftar pesanan belum dibayar gagal dimuat. Buka lagi layar ini.' : ''),
    otherDrawer,
    isBusy: opening.busy,
    canOpen,
    missing,
    mustCount,
    wrongDate,
    leftover,
    openDrawers: openDrawers ?? [],
    orders: orders ?? [],
    inheritedCount,
    openShift: () => canOpen && opening.save('alone'),
    openWithSuperior: () => opening.save('with-superior'),
    pinPad,
  };
}

/** What the cashier still has to do, as the main button says it, and the `data-kolom` that it leads to. */
function whatIsMissing({
  name,
  mustAccept,
  mustCount,
}: Record<'mustAccept' | 'mustCount', boolean> & { name: string }) {
  if (mustAccept) return { say: 'Centang daftar pesanan', field: 'warisan' };
  if (name === '') return { say: 'Isi nama shift', field: 'nama' };
  return mustCount ? { say: 'Isi modal awal', field: 'modal' } : null;
}
