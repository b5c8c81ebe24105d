import { useQuery } from '@tanstack/react-query';
import { LoaderCircle } from 'lucide-react';
import { useState } from 'react';
import { Navigate, useNavigate, useSearchParams } from 'react-router';
import { EntranceFrame } from '@/components/EntranceFrame';
import { ManagerApprovalDialog } from '@/components/ManagerApprovalDialog';
import { Button } from '@/components/ui/Button';
import type { Approval } from '@/lib/people/approval';
import { pathOf } from '@/lib/shell/screens';
import {
  canSignInWithGoogle,
  CONNECT_PROGRESS_LABELS,
  OWNER_CONSENT,
  ownerConsentNeeded,
} from '@/services/device/connect-tablet';
import { useAuthStore } from '@/stores/auth.store';
import { CodeStep } from './CodeStep';
import { OwnerPinStep } from './OwnerPinStep';
import { PairingQrScanner } from './PairingQrScanner';
import { ProfileStep } from './ProfileStep';
import { useConnectTablet, type ConnectTablet } from './use-connect-tablet';

/** Joins the tablet to its business without a password. Who comes without wanting that wants to sign in. */
export function ConnectTabletPage() {
  const [search] = useSearchParams();
  return search.get('hubungkan') === '1' ? <Connecting /> : <Navigate to={pathOf('login')} replace />;
}

function Connecting() {
  const navigate = useNavigate();
  const leave = () => void navigate(pathOf('login'), { replace: true });
  const userId = useAuthStore((state) => state.currentUser?.id ?? null);
  const [approval, setApproval] = useState<Approval | null>(null);
  const consent = useQuery({
    queryKey: ['connect-consent', userId],
    queryFn: () => ownerConsentNeeded(userId),
    gcTime: 0,
  });
  const connect = useConnectTablet(approval);
  return (
    <EntranceFrame>
      {/* The steps after the first need the room. */}
      <header className={connect.view === 'kode' ? '' : 'sr-only'}>
        <h1 className="text-layar font-tebal tracking-tight">Hubungkan tablet</h1>
        <p className="text-tinta-2 ceper:hidden">
          Hubungkan tablet ini ke usaha Anda supaya owner bisa masuk dengan PIN, tanpa sandi.
        </p>
      </header>
      <ConnectSteps connect={connect} onLeave={leave} />
      {connect.joiningQuestion}
      {consent.data && !approval && connect.view === 'kode' && (
        <ManagerApprovalDialog
          ownerOnly
          title={OWNER_CONSENT.title}
          message={OWNER_CONSENT.question}
          onCancel={leave}
          onResult={({ approverUserId }) => setApproval(approverUserId)}
        />
      )}
    </EntranceFrame>
  );
}

function ConnectSteps({ connect, onLeave }: { connect: ConnectTablet; onLeave: () => void }) {
  const [isScanning, setScanning] = useState(false);
  if (isScanning) {
    return (
      <PairingQrScanner
        onClose={() => setScanning(false)}
        onCode={(code) => {
          setScanning(false);
          connect.scanned(code);
        }}
      />
    );
  }
  const { view, connected, cleanup } = connect;
  return (
    <>
      {/* On a phone lying down the fields and keys need the room. */}
      <header className={view === 'kode' || view === 'pin' ? 'ceper:hidden' : ''}>
        <h2 className="text-judul font-tebal">Hubungkan tablet ke usaha Anda</h2>
        {view === 'kode' && (
          <p className="text-tinta-2">
            {canSignInWithGoogle()
              ? 'Masuk dengan akun Google owner, atau ketik kode dari menu Tambah tablet di dashboard. Tanpa sandi.'
              : 'Buka dashboard di HP atau laptop, pilih Tambah tablet, lalu ketik kodenya di sini. Tanpa sandi.'}
          </p>
        )}
      </header>
      {view === 'kode' && <CodeStep connect={connect} onScan={() => setScanning(true)} onLeave={onLeave} />}
      {view === 'profil' && <ProfileStep connect={connect} />}
      {view === 'outlet' && <OutletStep connect={connect} />}
      {view === 'proses' && <Waiting text={CONNECT_PROGRESS_LABELS[connect.step]} />}
      {view === 'pin' && connected && (
        <OwnerPinStep
          connected={connected}
          cleanup={cleanup}
          onKeep={connect.keepPin}
          onSave={connect.savePin}
        />
      )}
      {view === 'tarik' && <FirstDownload text={connect.pullText} onLeave={onLeave} />}
    </>
  );
}

function OutletStep({ connect }: { connect: ConnectTablet }) {
  return (
    <>
      <p>Usaha Anda punya beberapa outlet. Tablet ini dipakai di outlet mana?</p>
      <div className="flex flex-col gap-2">
        {connect.outlets.map(({ id, name }) => (
          <Button key={id} onClick={() => void connect.chooseOutlet(id)}>
            {name}
          </Button>
        ))}
      </div>
      <Button kind="polos" size="sedang" onClick={connect.leaveOutlets}>
        Kembali
      </Button>
    </>
  );
}

/** The server may stay silent for long: nobody has to stand here, since the download goes on by itself. */
function FirstDownload({ text, onLeave }: { text: string; onLeave: () => void }) {
  // The owner comes in at the end, which changes nothing here.
  const [isAtWork] = useState(() => useAuthStore.getState().currentUser !== null);
  return (
    <>
      <Waiting text={text}>
        Tarikan pertama bisa beberapa menit bila menunya banyak. Jangan tutup aplikasi.
      </Waiting>
      <Button kind="polos" size="sedang" onClick={onLeave}>
        {isAtWork ? 'Lanjut bekerja' : 'Tunggu di layar masuk'}
      </Button>
    </>
  );
}

function Waiting({ text, children }: { text: string; children?: string }) {
  return (
    <div role="status" className="flex flex-col items-center gap-3 py-10 text-center ceper:py-2">
      <LoaderCircle className="size-10 animate-spin text-pilih" aria-hidden />
      <p className="font-tegas">{text}</p>
      {children && <p className="text-label text-tinta-2">{children}</p>}
    </div>
  );
}
