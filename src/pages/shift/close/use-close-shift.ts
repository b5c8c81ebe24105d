import { useQuery } from '@tanstack/react-query';
import { useEffect, useRef, useState } from 'react';
import { useNavigate } from 'react-router';
import { useActiveShift } from '@/components/use-active-shift';
import { useBlindCount } from '@/components/use-blind-count';
import { useSave } from '@/components/use-save';
import { messageOf } from '@/lib/message-of';
import type { Approval } from '@/lib/people/approval';
import { isOwnerOrManager } from '@/lib/people/hak-akses';
import { pathOf } from '@/lib/shell/screens';
import { countDrawer, isDrawerCountStale, PESAN_HITUNG_LACI_BASI } from '@/services/cash/drawer-count';
import { splitLeftoverCash } from '@/services/cash/leftover-cash';
import { drawerCountQuery, shiftSummaryQuery } from '@/services/cash/shift.queries';
import type { ShiftRow } from '@/services/cash/shift.service';
import { isBackupDoneToday } from '@/services/device/backup-files';
import { shiftOrdersQuery } from '@/services/order/open-orders.queries';
import { closeShift, PerluPersetujuanWaris } from '@/services/shift/close-shift';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';
import { useDrawerDraft } from '@/stores/drawer-draft';
import { openDrawerOnCashEvent } from '@/stores/drawer-notice.store';
import { useHasPermission } from '@/stores/hak-akses';

export const PESAN_CATATAN_SELISIH = 'Ada selisih. Tulis catatan singkat kenapa uang di laci berbeda.';
const MIN_REASON_LENGTH = 3;

/** The drawer was opened for these counts already: one opening for each, however often the screen is left. */
const openedFor = new Set<string>();

/** The shift whose drawer is counted here. It stays while it is being closed, until the summary takes over. */
export function useShiftToClose(): {
  shift: ShiftRow | null;
  isGone: boolean;
  onClosing: (on: boolean) => void;
} {
  const { activeShift, isLoading } = useActiveShift();
  const [held, setHeld] = useState<ShiftRow | null>(null);
  const shift = activeShift ?? held;
  return {
    shift,
    isGone: !isLoading && !shift,
    onClosing: (on) => setHeld(on ? shift : null),
  };
}

export function useCloseShift(shift: ShiftRow, onClosing: (on: boolean) => void) {
  const navigate = useNavigate();
  const user = useAuthStore((state) => state.currentUser);
  const userId = user?.id ?? '';
  const outletId = shift.outlet_id ?? '';
  const isSuperior = isOwnerOrManager(user?.role);
  const mayClose = useHasPermission('can_close_shift');
  const needsSuperiorToHandOn = useAppStore((state) => state.outlet?.waris_wajib_atasan === 1);
  const isBlind = useBlindCount(outletId);
  const stored = useQuery(drawerCountQuery(shift.id));
  const count = stored.data ?? null;
  const [recount, setRecount] = useState<{ approvedBy: Approval | null } | null>(null);
  const isLocked = count !== null && recount === null;
  const { data: summary } = useQuery(shiftSummaryQuery(shift.id, isBlind && !isLocked));
  const { data: orders = [] } = useQuery(shiftOrdersQuery(outletId, shift.id));

  const [draft, change] = useDrawerDraft(shift.id);
  const typed = draft.amount === '' ? null : Number(draft.amount);
  const counted = isLocked ? count.amount : typed;
  const mode = isLocked ? (count.denominations ? 'denom' : 'manual') : draft.mode;
  const expected = summary?.expected_cash ?? Number.NaN;
  const difference = counted === null ? 0 : counted - expected;
  const isStale = isLocked && isDrawerCountStale(count, expected);

  const [left, setLeft] = useState('');
  const [receiver, setReceiver] = useState('');
  const [notes, setNotes] = useState('');
  const [handsOn, setHandsOn] = useState(false);
  const [reason, setReason] = useState('');
  const [refusal, setRefusal] = useState<string | null>(null);
  const [asking, setAsking] = useState<'recount' | 'close' | null>(null);
  const split = splitLeftoverCash(counted ?? 0, left, receiver);

  const phase = `${shift.id}:${recount ? (count?.at ?? '') : ''}`;
  const isCounting = stored.isSuccess && !isLocked;
  const isRecount = recount !== null;
  useEffect(() => {
    if (!isCounting || openedFor.has(phase)) return;
    openedFor.add(phase);
    const keterangan = isRecount ? 'Hitung ulang' : null;
    void openDrawerOnCashEvent({ sebab: 'tutup_shift', userId, outletId, shiftId: shift.id, keterangan });
  }, [isCounting, isRecount, phase, userId, outletId, shift.id]);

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
  const startRecount = (approvedBy: Approval | null) => {
    setAsking(null);
    change({
      amount: String(count?.amount ?? ''),
      pieces: count?.denominations ?? {},
      mode: count?.denominations ? 'denom' : 'manual',
    });
    setRecount({ approvedBy });
  };

  const whatIsMissing = (): string | null => {
    if (counted === null || !summary) return 'Isi dulu jumlah uang di laci.';
    if (isStale) return PESAN_HITUNG_LACI_BASI;
    const needsNote = mode === 'manual' && difference !== 0 && notes.trim().length < MIN_REASON_LENGTH;
    if (needsNote) return PESAN_CATATAN_SELISIH;
    if (!split.ok) return split.galat;
    if (orders.length === 0) return null;
    if (!handsOn) {
      return `Masih ada ${orders.length} pesanan belum dibayar. Selesaikan dulu. Bila harus dilanjutkan kasir berikutnya, centang Wariskan ke shift berikutnya.`;
    }
    return reason.trim().length < MIN_REASON_LENGTH
      ? 'Tulis alasan mewariskan pesanan yang belum dibayar.'
      : null;
  };

  const isClosing = useRef(false);
  const [isBusy, setBusy] = useState(false);
  const submit = async (approvedBy: Approval | null) => {
    // State changes only with the next render; a second tap may come before it.
    if (isClosing.current || !count) return;
    isClosing.current = true;
    setBusy(true);
    setAsking(null);
    setRefusal(null);
    onClosing(true);
    try {
      await closeShift({
        shiftId: shift.id,
        closingCashActual: count.amount,
        notes,
        closingDenominations: count.denominations,
        userId,
        approvedBy,
        kasDitinggal: split.ok ? split.ditinggal : null,
        setorKepada: split.ok ? split.kepada : null,
        forceCloseWithOpenOrders: orders.length > 0 && handsOn,
        alasanWaris: orders.length > 0 && handsOn ? reason : null,
      });
      const perluCadangan = !(await isBackupDoneToday().catch(() => false));
      const state = { baruDitutup: true, perluCadangan };
      void navigate(pathOf('shiftSummary', shift.id), { replace: true, state });
    } catch (error) {
      onClosing(false);
      setRefusal(messageOf(error) || 'Shift gagal ditutup.');
      if (error instanceof PerluPersetujuanWaris && !approvedBy) setAsking('close');
    } finally {
      isClosing.current = false;
      setBusy(false);
    }
  };

  return {
    isReady: stored.isSuccess && summary !== undefined,
    summary,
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
    setLeft,
    receiver,
    setReceiver,
    notes,
    setNotes: (text: string) => {
      setNotes(text);
      setRefusal(null);
    },
    needsNote: isLocked && mode === 'manual' && difference !== 0,
    handsOn,
    setHandsOn: (on: boolean) => {
      setHandsOn(on);
      setRefusal(null);
    },
    reason,
    setReason: (text: string) => {
      setReason(text);
      setRefusal(null);
    },
    saving,
    error: refusal ?? saving.error,
    isBusy,
    asking,
    cancelAsking: () => setAsking(null),
    askRecount: () => {
      setRefusal(null);
      if (isSuperior || !isBlind) startRecount(null);
      else setAsking('recount');
    },
    startRecount,
    close: () => {
      const missing = whatIsMissing();
      setRefusal(missing);
      if (missing) return;
      const needsApproval = orders.length > 0 && needsSuperiorToHandOn && !isSuperior;
      if (mayClose && !needsApproval) void submit(null);
      else setAsking('close');
    },
    submit,
  };
}

export type ClosingForm = ReturnType<typeof useCloseShift>;
