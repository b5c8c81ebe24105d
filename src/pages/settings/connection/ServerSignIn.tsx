import { useState } from 'react';
import { useNavigate } from 'react-router';
import { Button } from '@/components/ui/Button';
import { Notice } from '@/components/ui/Notice';
import { Panel } from '@/components/ui/Panel';
import { SelectField } from '@/components/ui/SelectField';
import { PasswordField, TextField } from '@/components/ui/TextField';
import { pathOf } from '@/lib/shell/screens';
import { ALAMAT_SERVER_BAWAAN } from '@/lib/web/alamat-server';
import { PESAN_USAHA_TANPA_OUTLET } from '@/services/accounts/masuk-server.service';
import type { DashboardSignIn } from '@/services/device/connect-by-password';
import { deviceBusinessMismatchMessage } from '@/services/central/device-business';
import type { Registration } from './use-registration';
import type { ScreenTask } from './use-screen-task';

/** The two ways to the business: a code without a password, or the dashboard's e-mail and password. */
export function ServerSignIn({
  registration,
  task,
  isLinked,
}: {
  registration: Registration;
  task: ScreenTask;
  isLinked: boolean;
}) {
  const navigate = useNavigate();
  const [email, setEmail] = useState('');
  const [password, setPassword] = useState('');
  const { signIn, connect } = registration;
  const isComplete = email.trim() !== '' && password !== '';
  const isNextStep = !isLinked && (!signIn || signIn.conflict !== null);
  return (
    <Panel title="Detail Koneksi">
      <form
        noValidate
        className="flex flex-col gap-4"
        onSubmit={(event) => {
          event.preventDefault();
          if (isComplete) connect(email.trim(), password, () => setPassword(''));
        }}
      >
        <TextField
          label="Server URL"
          lockedBy="Alamat resmi Sorvena sudah terisi otomatis dan tidak perlu diubah."
          value={ALAMAT_SERVER_BAWAAN}
          onChange={() => undefined}
        />
        <Button onClick={() => void navigate(`${pathOf('connectTablet')}?hubungkan=1`)}>
          Tanpa sandi: hubungkan dengan Google atau kode
        </Button>
        <p className="text-center text-label text-tinta-2">atau masuk dengan email dan sandi dashboard</p>
        <TextField
          label="Email owner / manajer"
          type="email"
          inputMode="email"
          autoCapitalize="none"
          autoComplete="off"
          value={email}
          onChange={setEmail}
        />
        <PasswordField label="Sandi" placeholder="Sandi dasbor web" value={password} onChange={setPassword} />
        <Button
          type="submit"
          kind={isNextStep ? 'aksi' : 'garis'}
          disabled={!isComplete || task.busy}
          busy={task.isRunning('masuk') && 'Menghubungkan...'}
        >
          Hubungkan ke Server
        </Button>
        {signIn && <SignedIn signIn={signIn} registration={registration} />}
      </form>
    </Panel>
  );
}

function SignedIn({
  signIn: { conflict, businessName, outlets, hasReadOutlets, isOutletFixed },
  registration: { outletId, setOutletId },
}: {
  signIn: DashboardSignIn;
  registration: Registration;
}) {
  if (conflict) {
    return (
      <Notice tone="awas">
        Tablet ini belum bisa dipakai {businessName || 'usaha ini'}.
        <p className="font-biasa">{deviceBusinessMismatchMessage(conflict)}</p>
      </Notice>
    );
  }
  return (
    <>
      <Notice tone="baik">
        Terhubung ke: {businessName || 'usaha Anda'}
        <p className="font-biasa">
          Pastikan ini usaha yang benar. Perangkat hanya bisa melihat data usaha milik akun yang dipakai
          masuk.
        </p>
      </Notice>
      {!hasReadOutlets ? (
        <TextField
          label="ID Outlet"
          placeholder="Tempel ID outlet dari dasbor web"
          hint="Daftar outlet tidak bisa diambil. Salin ID-nya dari dasbor web: menu Perangkat → Cara menghubungkan perangkat."
          autoComplete="off"
          value={outletId}
          onChange={setOutletId}
        />
      ) : outlets.length === 0 ? (
        <Notice tone="awas">{PESAN_USAHA_TANPA_OUTLET}</Notice>
      ) : (
        <SelectField
          label="Pilih outlet perangkat ini"
          lockedBy={
            isOutletFixed
              ? 'Tablet ini terdaftar untuk outlet ini. Untuk memindahkannya, lakukan Reset Penuh Tablet di bagian bawah layar ini.'
              : undefined
          }
          value={outletId}
          onChange={setOutletId}
          options={[
            { value: '', label: '— pilih outlet —' },
            ...outlets.map(({ id, name }) => ({ value: id, label: name })),
          ]}
        />
      )}
    </>
  );
}
