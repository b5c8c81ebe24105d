/*
 * Holds the state and the actions for emptying an outlet, from the first check to the closing
 * message. On opening it picks a route and counts rows; the local route then goes straight to the
 * confirmation, while the server route passes through `preview`, which keeps the owner's proof for
 * the order that follows. Both deletions run through `work`, which sets the step and catches
 * failures. On the server route the server is emptied first, and the sync after it clears this
 * tablet.
 */
import { useEffect, useState } from 'react';
import { useWithApproval } from '@/components/use-with-approval';
import { messageOf } from '@/lib/message-of';
import { sinkronSegeraDanTunggu } from '@/lib/sync-request';
import { readServerConnection } from '@/services/central/server-connection';
import { readOutletResetCounter } from '@/services/central/reset-counter';
import { resolveServerBaseUrl } from '@/services/central/server-address';
import { signInWithGoogle } from '@/services/device/connect-tablet';
import {
  clearOutletFromTablet,
  countOutletRows,
  countUnsentOutletRows,
} from '@/services/device/outlet-clearing';
import { setResetFromDialog } from '@/services/device/outlet-cleared';
import {
  previewOutletReset,
  requestOutletReset,
  type OwnerProof,
} from '@/services/device/outlet-reset-order';
import { useAppStore } from '@/stores/app.store';

/** By itself, through the server, or not now: a linked tablet never clears behind the others' backs. */
export type ResetRoute = 'lokal' | 'pusat' | 'perlu-daring';
export type ResetStep = 'muat' | 'masuk' | 'yakin' | 'kerja' | 'selesai';

/**
 * Ninety seconds, handed to the sync that follows an accepted order.
 */
const SYNC_MS = 90_000;

export function useOutletReset(outletId: string) {
  const [step, setStep] = useState<ResetStep>('muat');
  const [route, setRoute] = useState<ResetRoute>('lokal');
  const [error, setError] = useState('');
  const { askSuperior, pinPad } = useWithApproval();
  const [result, setResult] = useState('');
  const [isChecking, setChecking] = useState(false);
  const [unsent, setUnsent] = useState(0);
  const [counts, setCounts] = useState<Record<string, number>>({});
  /** Kept only from the sign-in until the order is sent. */
  const [order, setOrder] = useState<{ proof: OwnerProof; kosongKe: number } | null>(null);

  useEffect(() => {
    // Guards against answers that come after the dialog closed or the outlet changed; the cleanup
    // turns it off and late results are dropped.
    let isOpen = true;
    const load = async () => {
      // Must be known before counting, because this tablet's own rows are counted for the local
      // route alone. On the server route the numbers come from the server's preview.
      const chosen = await chooseOutletResetRoute();
      const [waiting, rows] = await Promise.all([
        countUnsentOutletRows(outletId),
        chosen === 'lokal' ? countOutletRows(outletId) : null,
      ]);
      if (!isOpen) return;
      setRoute(chosen);
      setUnsent(waiting);
      setCounts(rows?.rincian ?? {});
      // Being offline on a linked tablet also lands on 'masuk', where the dialog looks at the
      // route and shows a notice instead of the sign-in.
      setStep(chosen === 'lokal' ? 'yakin' : 'masuk');
    };
    load().catch((failure: unknown) => isOpen && setError(messageOf(failure)));
    return () => {
      isOpen = false;
    };
  }, [outletId]);

  const preview = async (proof: OwnerProof) => {
    setChecking(true);
    setError('');
    try {
      const found = await previewOutletReset(await resolveServerBaseUrl(), outletId, proof);
      setCounts(found.rincian);
      // The proof is kept together with the `kosongKe` that the preview returned, since the order
      // sends both.
      setOrder({ proof, kosongKe: found.kosongKe });
      setStep('yakin');
    } catch (failure) {
      setError(messageOf(failure));
    }
    // Reached after success and failure alike, because the catch above doesn't rethrow.
    setChecking(false);
  };

  const confirmWithGoogle = async () => {
    setChecking(true);
    setError('');
    const account = await resolveServerBaseUrl().then(signInWithGoogle);
    setChecking(false);
    // A Google token takes the same path as email and password, and `preview` handles the checking
    // flag and errors anew.
    if (account.ok) return preview({ googleToken: account.idToken });
    // Backing out of the Google sign-in is no failure, so it leaves no message.
    if (!account.batal) setError(account.pesan);
  };

  /** Runs it behind the waiting text; what goes wrong leads back to where it can be tried again. */
  const work = async (task: () => Promise<string>, back: ResetStep) => {
    setStep('kerja');
    setError('');
    try {
      setResult(await task());
      setStep('selesai');
    } catch (failure) {
      setError(messageOf(failure));
      // The server route goes back to the sign-in, as its proof has been dropped by then; the
      // local one goes back to the confirmation.
      setStep(back);
    }
  };

  return {
    step,
    pinPad,
    route,
    error,
    forgetError: () => setError(''),
    result,
    isChecking,
    unsent,
    counts,
    preview,
    confirmWithGoogle,
    orderFromServer: (outletName: string) => {
      // Filled by `preview`, which is what leads to the confirmation on the server route, so it
      // can't be null when called from there.
      const { proof, kosongKe } = order!;
      // Dropped before sending, so each proof serves one order and a retry needs a new sign-in.
      setOrder(null);
      return work(() => clearThroughServer(outletId, proof, { outletName, kosongKe }), 'masuk');
    },
    clearHere: async (outletName: string) => {
      const owner = await askSuperior('Masukkan PIN owner untuk mengosongkan data outlet ini.', {
        ownerOnly: true,
        title: 'PIN Owner',
        details: [['Outlet', outletName]],
      });
      // Without an owner's approval nothing has changed yet, and the confirmation stays open.
      if (!owner) return;
      await work(async () => {
        // The approving owner is passed as the user, who needn't be the one signed in on this
        // tablet.
        const { cadangan } = await clearOutletFromTablet({ userId: owner, outletId });
        const backup = cadangan ? ` Cadangan dibuat lebih dulu: ${cadangan.namaBerkas}.` : '';
        return `Data outlet ini sudah kosong.${backup}`;
      }, 'yakin');
    },
  };
}

async function chooseOutletResetRoute(): Promise<ResetRoute> {
  // A tablet without a server link clears itself, whatever its mode or network.
  if (!(await readServerConnection()).tersambung) return 'lokal';
  // Both are needed: the app's own online mode and a network according to the browser. If either
  // is missing, the reset has to wait.
  const isOnline = useAppStore.getState().mode === 'online' && navigator.onLine;
  return isOnline ? 'pusat' : 'perlu-daring';
}

async function clearThroughServer(
  outletId: string,
  proof: OwnerProof,
  request: { outletName: string; kosongKe: number },
): Promise<string> {
  // From here on the server has accepted the order. The counter it returns is the mark by which
  // this tablet's own clearing is recognised below.
  const counter = await requestOutletReset(await resolveServerBaseUrl(), outletId, proof, request);
  // The pull of this run clears the tablet, and this dialog tells of it.
  setResetFromDialog(true);
  try {
    await sinkronSegeraDanTunggu(SYNC_MS);
  } finally {
    // Reset even if the sync throws; otherwise a later clearing would still count as one told by
    // this dialog.
    setResetFromDialog(false);
  }
  // The tablet's own counter is read after the sync. If the order returned 4 and the tablet also
  // stands at 4, both are empty; if it still stands at 3, the message says that this tablet
  // follows at the next sync.
  return (await readOutletResetCounter(outletId)) === counter
    ? 'Data outlet ini sudah kosong di pusat dan di tablet ini. Tablet lain di outlet ini ikut bersih saat sinkron berikutnya.'
    : 'Data outlet ini sudah kosong di pusat. Tablet ini dibersihkan pada sinkron berikutnya, tekan tombol Sinkron bila perlu.';
}
