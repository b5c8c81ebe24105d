import { useQuery } from '@tanstack/react-query';
import { useEffect, useState } from 'react';
import { Navigate, useNavigate } from 'react-router';
import { EntranceFrame } from '@/components/EntranceFrame';
import { Button } from '@/components/ui/Button';
import { Notice } from '@/components/ui/Notice';
import type { Tables } from '@/db/rows';
import { isPinLoginRole } from '@/lib/people/hak-akses';
import { pathOf } from '@/lib/shell/screens';
import { usesBuiltInCredentials, type CredentialStatus } from '@/services/accounts/akun-bawaan';
import { setelPinPemilikPusat } from '@/services/accounts/akun-pin.service';
import { readCredentialTasks } from '@/services/accounts/kredensial-bawaan.service';
import { tundaPinAtasan } from '@/services/accounts/session';
import { useAuthStore } from '@/stores/auth.store';
import { useFeatureFlags } from '@/stores/feature-flags';
import { routeAfterSignIn } from '@/stores/pintu-masuk';
import { CredentialForm } from './CredentialForm';
import { OtherAccountFixCard } from './OtherAccountFixCard';
import { OwnerTakeoverForm } from './OwnerTakeoverForm';
import { readLastDoor } from './use-way-in';

type User = Tables['users'];

/** Nobody works on with secrets that are the same on every tablet. */
export function DefaultCredentialsPage() {
  const user = useAuthStore((state) => state.currentUser);
  return user ? <CredentialTasks user={user} /> : <Navigate to={pathOf('login')} replace />;
}

function CredentialTasks({ user }: { user: User }) {
  useLeaveWhenDone(user);
  const [verified, setVerified] = useState(false);
  // The sync may come before this screen in giving the account to the business's owner.
  const [firstId] = useState(user.id);
  const isTakenOver = user.id !== firstId;
  const tasks = useQuery({
    queryKey: ['credential-tasks', user.id],
    queryFn: async () => {
      const found = await readCredentialTasks(user.id);
      await useAuthStore.getState().periksaKredensialBawaan();
      return found;
    },
    gcTime: 0,
  });
  const reload = () => tasks.refetch();
  const status = tasks.data?.status;
  const ownBuiltIn = Boolean(status && usesBuiltInCredentials(status.sendiri));
  const needsPin = !ownBuiltIn && tasks.data?.needsPin === true;

  return (
    <EntranceFrame>
      <h1 className="text-layar font-tebal tracking-tight">Ganti sandi dan PIN bawaan</h1>
      {tasks.isPending && <p className="text-tinta-2">Memeriksa akun…</p>}
      {tasks.isError && (
        <Notice
          tone="bahaya"
          action={
            <Button size="sedang" onClick={() => void reload()}>
              Coba lagi
            </Button>
          }
        >
          Akun belum bisa diperiksa.
        </Notice>
      )}
      {isTakenOver && (
        <Notice tone="baik">
          Akun owner tablet ini kini memakai akun dasbor {user.email}. Masuk berikutnya dengan email dan sandi
          dasbor Anda.
        </Notice>
      )}
      {status && ownBuiltIn && (
        <OwnCredentials
          user={user}
          status={status}
          verified={verified}
          onVerified={() => {
            setVerified(true);
            void reload();
          }}
          onDone={reload}
        />
      )}
      {needsPin && <FirstPin user={user} atServer={tasks.data!.isSyncOn} onDone={reload} />}
      {status && !ownBuiltIn && !needsPin && status.lain.length > 0 && (
        <>
          <p className="text-label">
            Akun berikut di tablet ini masih memakai sandi atau PIN bawaan. Beri PIN baru bila akunnya
            dipakai, atau nonaktifkan bila tidak.
          </p>
          {status.lain.map((other) => (
            <OtherAccountFixCard key={other.user.id} {...other} actorId={user.id} onDone={reload} />
          ))}
        </>
      )}
      <Button kind="polos" size="sedang" onClick={() => useAuthStore.getState().logout()}>
        Keluar
      </Button>
    </EntranceFrame>
  );
}

function OwnCredentials({
  user,
  status,
  verified,
  onVerified,
  onDone,
}: {
  user: User;
  status: CredentialStatus;
  verified: boolean;
  onVerified: () => void;
  onDone: () => unknown;
}) {
  const asksPassword = status.sendiri.sandi && !isPinLoginRole(user.role);
  return (
    <>
      <p className="text-label">
        Akun {user.name} masih memakai sandi atau PIN bawaan yang sama di semua tablet Sorvena. Siapa pun yang
        tahu bisa masuk dan menyetujui void atau refund. Ganti dulu sebelum melanjutkan.
      </p>
      {status.perluBukti && !verified ? (
        <OwnerTakeoverForm role={user.role} onVerified={onVerified} />
      ) : (
        <>
          {asksPassword && user.email && (
            <p>
              Email Anda untuk masuk: <strong className="font-tebal wrap-anywhere">{user.email}</strong>
            </p>
          )}
          <CredentialForm
            isScreen
            targetId={user.id}
            actorId={user.id}
            asks={{ password: asksPassword, pin: status.sendiri.pin }}
            label="Simpan"
            onDone={onDone}
          />
        </>
      )}
    </>
  );
}

/** The first PIN of a superior whom the central server knows. */
function FirstPin({ user, atServer, onDone }: { user: User; atServer: boolean; onDone: () => unknown }) {
  const navigate = useNavigate();
  const isOwner = user.role === 'owner';
  const postpone = () => {
    tundaPinAtasan(user.id);
    void useAuthStore.getState().periksaKredensialBawaan();
  };
  return (
    <>
      <p className="text-label">
        Buat PIN {isOwner ? 'owner' : 'manajer'}. PIN dipakai untuk menyetujui void, refund dan diskon serta
        membuka layar yang terkunci.{' '}
        {atServer
          ? 'PIN disimpan di pusat dan berlaku di semua tablet. Ketik sandi dashboard Anda untuk mengesahkannya.'
          : 'Tablet belum tersambung ke pusat sehingga PIN ini berlaku di tablet ini saja sampai Anda menyimpannya ke pusat dari menu Akun.'}
      </p>
      <CredentialForm
        isScreen
        targetId={user.id}
        actorId={user.id}
        asks={{ pin: true, actorPassword: atServer }}
        label="Simpan PIN"
        onSave={({ pin = '', actorPassword }) => setelPinPemilikPusat(user.id, pin, actorPassword)}
        onDone={onDone}
      />
      {atServer && isOwner && (
        <Button size="sedang" onClick={() => void navigate(`${pathOf('connectTablet')}?hubungkan=1`)}>
          Tanpa sandi: buat PIN dengan Google atau kode
        </Button>
      )}
      {user.role === 'manager' && (
        <>
          <Button size="sedang" onClick={postpone}>
            Nanti saja
          </Button>
          <p className="text-label text-tinta-2">
            Tanpa PIN, Anda belum bisa menyetujui di tablet ini, dan layar yang terkunci meminta Anda masuk
            lagi dengan email.
          </p>
        </>
      )}
    </>
  );
}

function useLeaveWhenDone(user: User): void {
  const navigate = useNavigate();
  const mustStay = useAuthStore((state) => state.wajibGantiKredensial);
  const { kitchen } = useFeatureFlags();
  useEffect(() => {
    if (mustStay) return;
    let shown = true;
    void readLastDoor(user, kitchen).then(
      (door) => shown && navigate(routeAfterSignIn(door), { replace: true }),
    );
    return () => {
      shown = false;
    };
  }, [user, mustStay, kitchen, navigate]);
}
