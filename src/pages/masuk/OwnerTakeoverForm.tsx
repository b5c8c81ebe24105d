import { useState } from 'react';
import { useNavigate } from 'react-router';
import { ResultLine } from '@/components/ui/ResultLine';
import { Button } from '@/components/ui/Button';
import { PasswordField, TextField } from '@/components/ui/TextField';
import { useSave } from '@/components/use-save';
import { buildSettings } from '@/config/build-settings';
import { ROLE_LABELS, type Role } from '@/lib/people/hak-akses';
import { pathOf } from '@/lib/shell/screens';
import { verifyBusinessOwner } from '@/services/accounts/akun-bawaan.service';
import { rapikanAkunBawaan } from '@/services/accounts/rapikan-akun-bawaan';
import { sesiKini, useAuthStore } from '@/stores/auth.store';

/** On a connected tablet only the business's owner may give a built-in superior new credentials. */
export function OwnerTakeoverForm({ role, onVerified }: { role: Role; onVerified: () => void }) {
  const navigate = useNavigate();
  const [email, setEmail] = useState('');
  const [password, setPassword] = useState('');
  const { save, busy, error } = useSave(
    async () => {
      const answer = await verifyBusinessOwner(email.trim(), password);
      if (!answer.ok) throw new Error(answer.alasan);
      useAuthStore.getState().noteOwnerProof();
      await rapikanAkunBawaan(sesiKini).catch(() => undefined);
    },
    { onDone: onVerified },
  );
  const roleName = (ROLE_LABELS[role as Role] ?? 'atasan').toLowerCase();
  const complete = email.trim() !== '' && password !== '';
  return (
    <form
      noValidate
      className="flex flex-col gap-3"
      onSubmit={(event) => {
        event.preventDefault();
        if (complete) save();
      }}
    >
      <p className="text-label">
        Tablet ini tersambung ke pusat. Akun {roleName} bawaan hanya bisa diambil alih oleh owner usaha. Masuk
        dengan email dan sandi akun owner di {buildSettings.dashboardUrl}.
      </p>
      <TextField
        label="Email owner"
        type="email"
        inputMode="email"
        autoCapitalize="none"
        autoComplete="off"
        value={email}
        onChange={setEmail}
      />
      <PasswordField label="Sandi akun pusat" value={password} onChange={setPassword} />
      <ResultLine error={error} />
      <Button kind="aksi" type="submit" disabled={!complete} busy={busy && 'Memeriksa…'}>
        Verifikasi owner
      </Button>
      <Button
        size="sedang"
        kind="polos"
        onClick={() => void navigate(`${pathOf('connectTablet')}?hubungkan=1`)}
      >
        Tanpa sandi: hubungkan dengan Google atau kode
      </Button>
      <p className="text-center text-label text-tinta-2">
        Kasir tetap bisa berjualan selama ini belum selesai.
      </p>
    </form>
  );
}
