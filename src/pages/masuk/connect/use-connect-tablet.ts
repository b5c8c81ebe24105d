import { useEffect, useRef, useState } from 'react';
import { useNavigate } from 'react-router';
import { useJoiningQuestion, type JoiningAnswer } from '@/components/use-joining-question';
import { messageOf } from '@/lib/message-of';
import type { Approval } from '@/lib/people/approval';
import type { BusinessProfile } from '@/services/accounts/masuk-server.service';
import { mayBeAnybody } from '@/services/accounts/session';
import { resolveServerBaseUrl } from '@/services/central/server-address';
import {
  chooseConnectOutlet,
  connectWithGoogle,
  connectWithPairingCode,
  forgetPendingConnect,
  saveOwnerPinOnServer,
  signInWithGoogle,
  type Connected,
  type ConnectResult,
  type ConnectStep,
  type OwnerConsent,
} from '@/services/device/connect-tablet';
import type { SampleCleanupReport } from '@/services/device/sample-cleanup';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';
import { finishConnecting } from './finish-connecting';

export type ConnectView = 'kode' | 'proses' | 'profil' | 'outlet' | 'pin' | 'tarik';
type Profile = Required<BusinessProfile>;

const NO_PROFILE: Profile = { namaUsaha: '', namaPemilik: '', telepon: '', kodeReferal: '' };
const SPENT_CODE = 'Kode tadi sudah terpakai. Buat kode baru di dashboard, atau masuk dengan Google lagi.';

/** The way of a tablet to its business, step by step. */
export function useConnectTablet(approval: Approval | null) {
  const navigate = useNavigate();
  const [view, setView] = useState<ConnectView>('kode');
  const [error, setError] = useState('');
  const [code, setCode] = useState('');
  const [tabletName, setTabletName] = useState('Kasir');
  const [step, setStep] = useState<ConnectStep>('masuk');
  const [outlets, setOutlets] = useState<{ id: string; name: string }[]>([]);
  const [google, setGoogle] = useState<{ idToken: string; email: string } | null>(null);
  const [isGoogleBusy, setGoogleBusy] = useState(false);
  const [profile, setProfile] = useState(NO_PROFILE);
  const [connected, setConnected] = useState<Connected | null>(null);
  const [cleanup, setCleanup] = useState<SampleCleanupReport | null>(null);
  const [pullText, setPullText] = useState('');
  const { askBeforeJoining, joiningQuestion } = useJoiningQuestion();
  /** Whoever has to try again isn't asked again. */
  const answer = useRef<JoiningAnswer | null>(null);

  const isOpen = useRef(false);
  useEffect(() => {
    isOpen.current = true;
    return () => void (isOpen.current = false);
  }, []);

  const consent = (): OwnerConsent => ({
    approval,
    signedInId: useAuthStore.getState().currentUser?.id ?? null,
    ...answer.current,
  });
  const onStep = (next: ConnectStep, report: SampleCleanupReport | null = null) => {
    setStep(next);
    setCleanup(report);
  };
  const show = (next: ConnectView, text = '') => {
    setView(next);
    setError(text);
  };

  /** Shows what the server is asked for, then wherever its answer leads. */
  const attempt = async (ask: () => Promise<ConnectResult>, onRefused: ConnectView = 'kode') => {
    setStep('masuk');
    show('proses');
    try {
      answer.current ??= await askBeforeJoining();
    } catch (failure) {
      return show(onRefused, messageOf(failure));
    }
    if (!answer.current) return show(onRefused);
    const result = await ask().catch((failure): ConnectResult => ({ ok: false, pesan: messageOf(failure) }));
    if (result.ok) {
      await leaveFirstAccount();
      setConnected(result);
      const { setMode, hydrateFromDb } = useAppStore.getState();
      await setMode('online');
      await hydrateFromDb();
      return show('pin');
    }
    if (result.perluOutlet) {
      setOutlets(result.outlets ?? []);
      return show('outlet');
    }
    if (result.butuhProfil) {
      const { email, namaPemilik = '' } = result;
      if (email) setGoogle((held) => held && { ...held, email });
      setProfile((typed) => ({ ...typed, namaPemilik: typed.namaPemilik || namaPemilik }));
      return show('profil');
    }
    show(onRefused, result.pesan);
  };

  const connectByCode = (typed = code) =>
    attempt(() => connectWithPairingCode(typed, tabletName, onStep, consent()));

  const connectByGoogle = (idToken: string, business?: Profile) =>
    attempt(
      () => connectWithGoogle(idToken, business, tabletName, onStep, consent()),
      business ? 'profil' : 'kode',
    );

  const chooseGoogleAccount = async () => {
    setError('');
    setGoogleBusy(true);
    const account = await resolveServerBaseUrl().then(signInWithGoogle);
    setGoogleBusy(false);
    if (!account.ok) return account.batal ? undefined : setError(account.pesan);
    setGoogle(account);
    setProfile((typed) => ({ ...typed, namaPemilik: typed.namaPemilik || account.nama }));
    return connectByGoogle(account.idToken);
  };

  const finish = async (pin?: string) => {
    show('tarik');
    await finishConnecting(connected!.pengguna.id, pin, {
      onProgress: setPullText,
      navigate,
      isLeft: () => !isOpen.current,
    });
  };

  return {
    view,
    error,
    code,
    /** Longer than a code, since people type its hyphen too. */
    setCode: (typed: string) => setCode(typed.toUpperCase().slice(0, 8)),
    tabletName,
    setTabletName,
    step,
    outlets,
    google,
    isGoogleBusy,
    profile,
    setProfile,
    connected,
    /** What became of the examples, when this was the first time. */
    cleanup,
    joiningQuestion,
    pullText,
    connectByCode,
    scanned: (found: string) => {
      setCode(found);
      void connectByCode(found);
    },
    chooseGoogleAccount,
    sendProfile: () => connectByGoogle(google!.idToken, profile),
    chooseOutlet: (id: string) => attempt(() => chooseConnectOutlet(id, tabletName, onStep)),
    leaveProfile: () => {
      setGoogle(null);
      show('kode');
    },
    leaveOutlets: () => {
      forgetPendingConnect();
      show('kode', SPENT_CODE);
    },
    keepPin: () => finish(),
    /** The text to show, empty when the PIN is stored and the tablet goes on. */
    savePin: async (pin: string): Promise<string> => {
      const refusal = await saveOwnerPinOnServer(connected!.tiketPin, pin);
      if (!refusal) await finish(pin);
      return refusal;
    },
  };
}

/** From here on the owner comes in, with a PIN: whoever began with the account of every new tablet makes way. */
async function leaveFirstAccount(): Promise<void> {
  const { currentUser, logout } = useAuthStore.getState();
  if (currentUser && (await mayBeAnybody(currentUser.id))) logout();
}

export type ConnectTablet = ReturnType<typeof useConnectTablet>;
