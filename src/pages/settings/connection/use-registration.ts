/*
 * Takes the tablet through two tasks: connect signs in to the dashboard and keeps what it found,
 * register then ties the tablet to the chosen outlet. Both run through the screen's task, so the
 * text they return becomes its success and what they throw its error. The sign-in is the state
 * they share: connect sets it, register needs it and clears it when done. The dialogs for joining
 * and approval are handed back for the screen to draw.
 */
import { useState } from 'react';
import { useJoiningQuestion } from '@/components/use-joining-question';
import { useWithApproval } from '@/components/use-with-approval';
import { NobodyAgreed } from '@/lib/people/approval';
import {
  assertMayRegister,
  registerTablet,
  signInToDashboard,
  type DashboardSignIn,
} from '@/services/device/connect-by-password';
import { sampleCleanupMessage } from '@/services/device/sample-cleanup';
import { PESAN_USAHA_TANPA_OUTLET } from '@/services/accounts/masuk-server.service';
import { useAppStore } from '@/stores/app.store';
import { sesiKini, useAuthStore } from '@/stores/auth.store';
import { leaveSamplePrices } from '@/stores/new-data';
import type { ScreenTask } from './use-screen-task';

const OTHER_BUSINESS =
  'Tablet ini masih terikat ke usaha lain. Lihat keterangan di bawah tombol Hubungkan ke Server.';

/** From the dashboard's sign-in to a tablet that belongs to one of its outlets. */
export function useRegistration(task: ScreenTask, tabletName: string, askForOnline: () => void) {
  const [signIn, setSignIn] = useState<DashboardSignIn | null>(null);
  const [outletId, setOutletId] = useState('');
  const { withApproval, pinPad } = useWithApproval();
  const { askBeforeJoining, joiningQuestion } = useJoiningQuestion();

  const connect = (email: string, password: string, onDone: () => void) =>
    task.run(async () => {
      const found = await signInToDashboard(email, password, sesiKini);
      setSignIn(found);
      setOutletId(found.outletId);
      onDone();
      // Comes last because it can throw: by then the sign-in is kept and onDone has run, so the
      // screen can show the details beside the error.
      return signedInText(found, email);
    }, 'masuk');

  const register = () =>
    task.run(async () => {
      // Read at the press, not from an earlier render, and before the dialogs below are waited
      // for.
      const signedInId = useAuthStore.getState().currentUser?.id ?? null;
      assertMayRegister(signIn, { outletId, tabletName });
      const answer = await askBeforeJoining();
      // Without an answer the task ends here, before any approval is asked for or anything is
      // registered.
      if (!answer) throw new NobodyAgreed();
      const { deviceCode, sudahAda, cleanup } = await withApproval((approval) =>
        registerTablet(signIn, { outletId, tabletName, consent: { approval, signedInId, ...answer } }),
      );
      // Cleared only after success. When registerTablet throws, the sign-in stays and registering
      // can be tried again without the password.
      setSignIn(null);
      // The next sale must name the outlet that the tablet has moved to.
      await useAppStore.getState().hydrateFromDb();
      // The tablet is registered by now, so a failure here must not turn the result into an error.
      await leaveSamplePrices().catch(() => undefined);
      // Read after the store has been loaded anew; it decides both whether to ask for online mode
      // and how the last sentence begins.
      const isOnline = useAppStore.getState().mode === 'online';
      if (!isOnline) askForOnline();
      return [
        sudahAda
          ? `Perangkat ini sudah terdaftar dengan kode ${deviceCode}.`
          : `Berhasil. Kode perangkat ini: ${deviceCode}.`,
        ...(cleanup ? [sampleCleanupMessage(cleanup)] : []),
        `${isOnline ? 'Ketuk' : 'Setujui mode online, lalu ketuk'} Sync Sekarang untuk sinkronisasi pertama.`,
      ].join(' ');
    }, 'daftar');

  return {
    signIn,
    outletId,
    setOutletId,
    connect,
    register,
    joiningQuestion,
    pinPad,
  };
}

export type Registration = ReturnType<typeof useRegistration>;

/** The next step. Throws what stands in its way. */
function signedInText(
  { conflict, takeover, outlets, hasReadOutlets }: DashboardSignIn,
  email: string,
): string {
  if (conflict) throw new Error(OTHER_BUSINESS);
  if (hasReadOutlets && outlets.length === 0) throw new Error(PESAN_USAHA_TANPA_OUTLET);
  // An empty list is an error only if it was really read. When reading failed, the person is told
  // to type the outlet's ID instead.
  const next = hasReadOutlets
    ? 'Terhubung. Pilih outlet perangkat ini, lalu daftarkan perangkatnya.'
    : 'Terhubung. Daftar outlet gagal diambil. Isi ID Outlet lalu daftarkan perangkatnya.';
  if (!takeover) return next;
  return takeover === 'diambil-alih'
    ? `Akun owner tablet ini kini memakai akun dasbor ${email}. Masuk berikutnya dengan email dan sandi dasbor Anda. ${next}`
    : `Akun owner tablet ini berpindah ke akun dasbor Anda sesudah laci yang sedang terbuka ditutup. ${next}`;
}
