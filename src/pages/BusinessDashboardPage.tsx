import { LoaderCircle } from 'lucide-react';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { useNavigate, useSearchParams } from 'react-router';
import { CreateCentralPinForm, ForgotPinLink, UnknownAccountNotice } from '@/components/CentralPin';
import { Button } from '@/components/ui/Button';
import { Panel } from '@/components/ui/Panel';
import { PinPad } from '@/components/ui/PinPad';
import { Screen } from '@/components/ui/Screen';
import { EmptyState, ErrorState } from '@/components/ui/StateMessage';
import { buildSettings } from '@/config/build-settings';
import { pathOf } from '@/lib/shell/screens';
import { dashboardRoutePath } from '@/services/device/dashboard-address';
import {
  dashboardReadiness,
  openDashboard,
  opensBesideApp,
  type DashboardOutcome,
} from '@/services/device/dashboard-browser';
import {
  lupakanPenolakanPin,
  mintaTokenLaporan,
  pesanMintaToken,
  pinBelumDiPusat,
  STILL_WITH_TABLET_DATA,
} from '@/services/device/token-laporan.service';
import { useAppStore } from '@/stores/app.store';
import { mayUseDashboard, useAuthStore } from '@/stores/auth.store';
import { formatLastSyncTime } from '@/sync/ground/sync-age';

type DashboardState = DashboardOutcome | 'membuka' | 'pin_belum_pusat' | 'akun_tak_dikenal';

const DASHBOARD_OFFLINE_TITLE = 'Butuh internet untuk mengubah pengaturan usaha. Jualan tetap bisa jalan.';
const DASHBOARD_OFFLINE_TEXT = `Internet tablet ini sedang mati, jadi dashboard belum bisa dibuka. Kasir, shift, cetak struk dan stok tetap jalan seperti biasa. Pengaturan usaha juga bisa diubah dari HP atau laptop lain di ${buildSettings.dashboardUrl}, dan tablet ini menerimanya begitu internet kembali.`;

const ANSWERS = {
  terbuka: 'Dashboard terbuka. Tekan Kembali ke kasir di bagian atas untuk kembali ke aplikasi.',
  tidak_tersambung:
    'Tablet ini belum tersambung ke pusat, jadi dashboard belum bisa dibuka dari sini. Sambungkan lewat menu Koneksi Sync, lalu coba lagi.',
  galat: 'Dashboard belum bisa dibuka. Coba lagi sebentar.',
  diblokir:
    'Browser menahan jendela dashboard. Ketuk Coba lagi. Bila tetap tertahan, izinkan pop-up untuk Sorvena di pengaturan browser.',
};
type AnswerState = keyof typeof ANSWERS | 'offline';
/** In a window of the browser, which keeps its user signed in. */
const OPEN_BESIDE =
  'Dashboard terbuka di jendela lain. Sesudah selesai, keluar dari akun Anda di sana: siapa pun yang memegang perangkat ini bisa memakainya.';

/** Opens the dashboard in front of itself, and is where its user comes back to. */
export function BusinessDashboardPage() {
  const navigate = useNavigate();
  const user = useAuthStore((state) => state.currentUser);
  const { state, error, open, submitPin } = useDashboard();
  return (
    <Screen
      wide
      back={pathOf('home')}
      footer={
        <>
          <Button onClick={() => void navigate(-1)}>Kembali</Button>
          {isAnswer(state) && (
            <Button
              // The next step is to connect the tablet then.
              kind={state === 'tidak_tersambung' ? 'garis' : 'aksi'}
              className="max-tegak:flex-1"
              onClick={open}
            >
              {state === 'terbuka' ? 'Buka dashboard lagi' : 'Coba lagi'}
            </Button>
          )}
        </>
      }
    >
      <p className="text-label text-pretty text-tinta-2 ceper:hidden">
        Laporan semua outlet, menu, karyawan, langganan dan pengaturan usaha ada di dashboard. Dashboard
        dibuka di dalam aplikasi ini tanpa login lagi.
      </p>
      {state === 'membuka' && (
        <p role="status" className="flex items-center justify-center gap-3 py-10 font-tegas">
          <LoaderCircle className="size-6 animate-spin text-pilih" aria-hidden />
          Memeriksa internet dan membuka dashboard
        </p>
      )}
      {state === 'perlu_pin' && <PinStep error={error} onPin={submitPin} />}
      {state === 'pin_belum_pusat' && user && (
        <Panel className="max-w-240">
          <CreateCentralPinForm userId={user.id} peran={user.role} onDone={(pin) => void submitPin(pin)} />
        </Panel>
      )}
      {state === 'akun_tak_dikenal' && (
        <Panel className="max-w-240">
          <UnknownAccountNotice />
        </Panel>
      )}
      {isAnswer(state) && <Answer state={state} />}
    </Screen>
  );
}

function useDashboard() {
  const [search] = useSearchParams();
  const path = dashboardRoutePath(search.get('ke'));
  const [state, setState] = useState<DashboardState>('membuka');
  const [error, setError] = useState('');

  const open = async () => {
    const userId = useAuthStore.getState().currentUser?.id;
    if (!userId) return;
    setState('membuka');
    const outcome = await openDashboard(userId, path, () => mayUseDashboard(userId));
    const lacksPin = outcome === 'perlu_pin' && (await pinBelumDiPusat(userId));
    setState(lacksPin ? 'pin_belum_pusat' : outcome);
  };

  const submitPin = async (pin: string) => {
    const user = useAuthStore.getState().currentUser;
    if (!user) return;
    setError('');
    setState('membuka');
    const asked = mintaTokenLaporan(user.id, pin, true);
    // Begun by the tap itself, it waits for the token.
    const opened = openDashboard(user.id, path, () => mayUseDashboard(user.id));
    const outcome = await asked;
    if (outcome === 'pin_belum_pusat' || outcome === 'akun_tak_dikenal') return setState(outcome);
    if (outcome === 'tidak_tersambung') {
      const readiness = await dashboardReadiness();
      if (readiness !== 'siap') return setState(readiness);
    }
    if (outcome !== 'ok') {
      // Here nothing can be shown from the tablet's own data.
      setError(pesanMintaToken(outcome, user.role).replace(STILL_WITH_TABLET_DATA, ''));
      return setState('perlu_pin');
    }
    lupakanPenolakanPin(user.id);
    setState(await opened);
  };

  // After a restart the screen waits behind the lock, whose PIN opens the dashboard too.
  const isLocked = useAuthStore((store) => store.isLocked);
  const hasOpened = useRef(false);
  const openByItself = useEffectEvent(() => {
    if (hasOpened.current && state !== 'perlu_pin') return;
    hasOpened.current = true;
    void open();
  });
  useEffect(() => {
    if (!isLocked) openByItself();
  }, [isLocked]);
  return { state, error, open: () => void open(), submitPin };
}

function PinStep({ error, onPin }: { error: string; onPin: (pin: string) => Promise<void> }) {
  const [pin, setPin] = useState('');
  return (
    <section className="mx-auto flex w-full max-w-110 flex-col gap-3 text-balance">
      <h2 className="text-center text-judul font-tebal">Ketik PIN Anda untuk membuka dashboard</h2>
      <PinPad value={pin} onChange={setPin} onSubmit={(full) => void onPin(full)} error={pin ? '' : error} />
      <ForgotPinLink />
    </section>
  );
}

/** What came of opening it, where nothing more is asked of its user. */
function Answer({ state }: { state: AnswerState }) {
  const lastSync = useAppStore((store) => store.settings.last_sync_at);
  if (state === 'galat' || state === 'tidak_tersambung' || state === 'diblokir')
    return <ErrorState message={ANSWERS[state]} />;
  return (
    <div role="status" className="flex flex-1">
      {state === 'terbuka' ? (
        <EmptyState drawing="usaha" message={opensBesideApp() ? OPEN_BESIDE : ANSWERS.terbuka} />
      ) : (
        <EmptyState
          drawing="usaha"
          title={DASHBOARD_OFFLINE_TITLE}
          message={`${DASHBOARD_OFFLINE_TEXT} Data dari pusat terakhir diterima ${formatLastSyncTime(lastSync)}.`}
        />
      )}
    </div>
  );
}

function isAnswer(state: DashboardState): state is AnswerState {
  return state === 'offline' || state in ANSWERS;
}
