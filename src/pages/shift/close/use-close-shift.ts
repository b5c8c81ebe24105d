import { useQuery } from '@tanstack/react-query';
import { useEffect, useState } from 'react';
import { useNavigate } from 'react-router';
import type { Reading } from '@/components/QueryView';
import { useActiveShift } from '@/components/use-active-shift';
import { leadToField } from '@/components/ui/lead-to-field';
import { useBlindCount } from '@/components/use-blind-count';
import { useSave } from '@/components/use-save';
import { useWithApproval } from '@/components/use-with-approval';
import type { Approval } from '@/lib/people/approval';
import { pathOf } from '@/lib/shell/screens';
import {
  allowRecount,
  countDrawer,
  isDrawerCountStale,
  PESAN_HITUNG_LACI_BASI,
} from '@/services/cash/drawer-count';
import { splitLeftoverCash } from '@/services/cash/leftover-cash';
import { hideDrawerAmounts } from '@/services/cash/hidden-amounts';
import { drawerCountQuery, shiftSummaryQuery } from '@/services/cash/shift.queries';
import type { ShiftRow } from '@/services/cash/shift.service';
import { isBackupDoneToday } from '@/services/device/backup-files';
import { shiftOrdersQuery } from '@/services/order/lists/open-orders.queries';
import { closeShift } from '@/services/shift/close-shift';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';
import { useDraft } from '@/stores/drafts.store';
import { countedIn, useDrawerDraft } from '@/stores/drawer-draft';
import { openDrawerOnCashEvent } from '@/stores/drawer-notice.store';
import { useHasPermission } from '@/stores/hak-akses';

export const PESAN_CATATAN_SELISIH = 'Ada selisih. Tulis catatan singkat kenapa uang di laci berbeda.';
const MIN_REASON_LENGTH = 3;
const NO_ANSWERS = { left: '', receiver: '', notes: '', reason: '' };

/** Where the form lacks something: the `data-kolom` of the field. */
type ClosingField = 'hitungan' | 'catatan' | 'ditinggal' | 'penerima' | 'warisan' | 'alasan';

/** The drawer was opened for these counts already: one opening for each, however often the screen is left. */
const openedFor = new Set<string>();

/** The shift whose drawer is counted here. It stays while it is being closed, until the summary takes over. */
export function useShiftToClose(): {
  shift: ShiftRow | null;
  isGone: boolean;
  read: Reading;
  onClosing: (on: boolean) => void;
} {
  const { activeShift, isLoading, read } = useActiveShift();
  const [held, setHeld] = useState<ShiftRow | null>(null);
  const shift = activeShift ?? held;
  return {
    shift,
    isGone: !isLoading && !shift,
    read,
    onClosing: (on) => setHeld(on ? shift : null),
  };
}

export function useCloseShift(shift: ShiftRow, onClosing: (on: boolean) => void) {
  const navigate = useNavigate();
  const user = useAuthStore((state) => state.currentUser);
  const userId = user?.id ?? '';
  const outletId = shift.outlet_id ?? '';
  const mayClose = useHasPermission('can_close_shift');
  const needsSuperiorToHandOn = useAppStore((state) => state.outlet?.waris_wajib_atasan === 1);
  const isBlind = useBlindCount(outletId);
  const stored = useQuery(drawerCountQuery(shift.id));
  const count = stored.data ?? null;
  const [recount, setRecount] = useState<{ approvedBy: Approval | null; begunAt: number } | null>(null);
  const isCounted = count !== null && recount === null;
  const isHidden = isBlind && !isCounted;
  const summaryRead = useQuery({
    ...shiftSummaryQuery(shift.id, isHidden),
    enabled: stored.data !== undefined,
    // The screen keeps its place while the amounts are uncovered or covered.
    placeholderData: (before) => before && (isHidden ? hideDrawerAmounts(before) : before),
  });
  const isLocked = isCounted && !summaryRead.isPlaceholderData;
  const summary = summaryRead.data;
  const ordersRead = useQuery(shiftOrdersQuery(outletId, shift.id));
  const orders = ordersRead.data ?? [];

  const [draft, change] = useDrawerDraft(shift.id);
  const typed = countedIn(draft);
  const counted = isLocked ? count.amount : typed;
  const mode = isLocked ? (count.denominations ? 'denom' : 'manual') : draft.mode;
  const expected = summary?.expected_cash ?? Number.NaN;
  const difference = counted === null ? 0 : counted - expected;
  const isStale = isLocked && isDrawerCountStale(count, expected);

  const [answers = NO_ANSWERS, setAnswers] = useDraft<typeof NO_ANSWERS>(`tutup ${shift.id}`);
  const { left, receiver, notes, reason } = answers;
  // Agreed to for the orders that are shown now.
  const [handsOn, setHandsOn] = useState(false);
  const { withApproval, pinPad } = useWithApproval();
  const split = splitLeftoverCash(counted ?? 0, left, receiver);

  const phase = `${shift.id}:${recount?.begunAt ?? ''}`;
  const isCounting = stored.isSuccess && !isCounted;
  const isRecount = recount !== null;
  const isBegun = typed !== null && !isRecount;
  useEffect(() => {
    if (!isCounting || openedFor.has(phase)) return;
    openedFor.add(phase);
    // The app was started anew amid the count.
    if (isBegun) return;
    const keterangan = isRecount ? 'Hitung ulang' : null;
    void openDrawerOnCashEvent({ sebab: 'tutup_shift', userId, outletId, shiftId: shift.id, keterangan });
  }, [isCounting, isRecount, isBegun, phase, userId, outletId, shift.id]);

  const saving = useSave(
    () =>
      countDrawer({
        shiftId: shift.id,
        amount: typed ?? Number.NaN,
        denominations: draft.mode === 'denom' ? draft.pieces : null,
        userId,
        approvedBy: recount?.approvedBy,
      }),
    { onDone: () => stored.refetch().then(() => setRecount(null)) },
  );
  const recounting = useSave(
    () => withApproval((approvedBy) => allowRecount(shift.id, { userId, approvedBy })),
    {
      onDone: (approvedBy) => {
        change({
          amount: String(count?.amount ?? ''),
          pieces: count?.denominations ?? {},
          mode: count?.denominations ? 'denom' : 'manual',
        });
        setRecount({ approvedBy, begunAt: Date.now() });
      },
    },
  );

  const whatIsMissing = (): { say: string; field: ClosingField } | null => {
    if (counted === null || !summary) return { say: 'Isi dulu jumlah uang di laci.', field: 'hitungan' };
    if (isStale) return { say: PESAN_HITUNG_LACI_BASI, field: 'hitungan' };
    const needsNote = mode === 'manual' && difference !== 0 && notes.trim().length < MIN_REASON_LENGTH;
    if (needsNote) return { say: PESAN_CATATAN_SELISIH, field: 'catatan' };
    if (!split.ok) {
      const isLeftKnown = left !== '' && Number(left) < counted;
      return { say: split.galat, field: isLeftKnown ? 'penerima' : 'ditinggal' };
    }
    if (orders.length === 0) return null;
    if (!handsOn) {
      return {
        say: `Masih ada ${orders.length} pesanan belum dibayar. Selesaikan dulu. Bila harus dilanjutkan kasir berikutnya, centang Wariskan ke shift berikutnya.`,
        field: 'warisan',
      };
    }
    return reason.trim().length < MIN_REASON_LENGTH
      ? { say: 'Tulis alasan mewariskan pesanan yang belum dibayar.', field: 'alasan' }
      : null;
  };

  const closing = useSave(
    async () => {
      const missing = whatIsMissing();
      if (missing) throw new Error(missing.say);
      onClosing(true);
      try {
        await withApproval((approvedBy) =>
          closeShift({
            shiftId: shift.id,
            closingCashActual: counted ?? Number.NaN,
            notes,
            closingDenominations: count?.denominations,
            userId,
            approvedBy,
            kasDitinggal: split.ok ? split.ditinggal : null,
            setorKepada: split.ok ? split.kepada : null,
            forceCloseWithOpenOrders: orders.length > 0 && handsOn,
            alasanWaris: orders.length > 0 && handsOn ? reason : null,
          }),
        );
      } catch (error) {
        onClosing(false);
        throw error;
      }
      const perluCadangan = !(await isBackupDoneToday().catch(() => false));
      const state = { baruDitutup: true, perluCadangan };
      void navigate(pathOf('shiftSummary', shift.id), { replace: true, state });
    },
    { fallback: 'Shift gagal ditutup.' },
  );

  const answer = (changes: Partial<typeof NO_ANSWERS>) => {
    setAnswers((before = NO_ANSWERS) => ({ ...before, ...changes }));
    // Whoever fills in what was missing needn't read the refusal any longer.
    closing.forget();
  };

  return {
    read: [summaryRead, stored, ordersRead] as const,
    orders,
    needsSuperiorToHandOn,
    isBlind,
    mayClose,
    count,
    isLocked,
    isStale,
    draft,
    change,
    mode,
    counted,
    difference,
    split,
    left,
    receiver,
    notes,
    needsNote: isLocked && mode === 'manual' && difference !== 0,
    handsOn,
    reason,
    answer,
    setHandsOn: (on: boolean) => {
      setHandsOn(on);
      closing.forget();
    },
    saving,
    error: closing.error ?? recounting.error ?? saving.error,
    isBusy: closing.busy,
    startRecount: () => {
      closing.forget();
      recounting.save();
    },
    close: () => {
      const missing = whatIsMissing();
      if (missing) leadToField(missing.field);
      closing.save();
    },
    pinPad,
  };
}

export type ClosingForm = ReturnType<typeof useCloseShift>;
