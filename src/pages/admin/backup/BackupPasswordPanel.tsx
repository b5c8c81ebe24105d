/*
 * Lets the owner set or change the password that backups are locked with, and tells everyone else
 * whether one is set. The panel reads the backup status, and from the owner flag, the set flag and
 * its own open flag it decides whether to show the form, the button that opens it, or a line
 * asking for the owner. The form checks what was typed before it calls the service through the
 * `change` callback. The outcome travels back up to the panel, which outlives the form and turns
 * the counts into one sentence.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query';
import { useState } from 'react';
import { QueryView } from '@/components/QueryView';
import { Button } from '@/components/ui/Button';
import { Panel } from '@/components/ui/Panel';
import { ResultLine } from '@/components/ui/ResultLine';
import { PasswordField } from '@/components/ui/TextField';
import { useSave } from '@/components/use-save';
import { validateBackupPassword } from '@/lib/backup/backup-key';
import { setBackupPassword, type PasswordChangeResult } from '@/services/device/backup-keys';
import { backupFilesQuery, backupStatusQuery } from '@/services/device/backup.queries';

const ACTIVE =
  'Aktif. Setiap cadangan terkunci dengan sandi ini dan bisa dibuka di tablet lain dengan sandi yang sama.';
const MISSING =
  'Belum disetel. Cadangan manual dan otomatis tidak berjalan sampai owner menyetelnya. Sandi ini dibutuhkan untuk membuka cadangan di tablet lain atau sesudah data aplikasi dihapus. Simpan di tempat aman karena sandi yang terlupa tidak bisa dipulihkan.';

/** Without the owner's password no backup is made, and none opens on another tablet. */
export function BackupPasswordPanel({
  userId,
  outletId,
  isOwner,
}: {
  userId: string;
  outletId: string;
  isOwner: boolean;
}) {
  const cache = useQueryClient();
  const status = useQuery(backupStatusQuery);
  const [isOpen, setOpen] = useState(false);
  // Kept here and not in the form, because the form is unmounted after a change and its outcome
  // must still be readable.
  const [result, setResult] = useState<PasswordChangeResult | null>(null);
  // Comes after the hooks, so that their order is the same on each render. Until the status has
  // arrived nothing below can tell a first setting from a change.
  if (!status.data) return <QueryView query={status} rows={4} />;
  const { sandiTersetel: isSet, lamaGagal: unopened } = status.data;
  return (
    <Panel title="Sandi Cadangan">
      <div className="flex flex-col gap-3" data-kolom="sandi-cadangan">
        <p className="text-label text-tinta-2">{isSet ? ACTIVE : MISSING}</p>
        {unopened > 0 && (
          <p className="text-label text-tinta-2">
            {unopened} cadangan lama tidak bisa diamankan ulang di tablet ini karena dibuat dengan nama
            perangkat atau outlet lain. Hapus bila tidak diperlukan lagi.
          </p>
        )}
        {!isOwner && !isSet && <p>Minta owner menyetel sandi cadangan.</p>}
        {isOwner && (isOpen || !isSet) && (
          <PasswordForm
            isSet={isSet}
            change={(sandiBaru, bukti) => setBackupPassword({ userId, outletId, sandiBaru, bukti })}
            onDone={(changed) => {
              setResult(changed);
              // Closes the form after a change. After a first setting the form was shown because
              // no password was set, so it gives way once the refetched status reports one.
              setOpen(false);
              void cache.invalidateQueries(backupStatusQuery);
              // Setting a password can lock older backups again, so the file list is refetched
              // along with the status.
              void cache.invalidateQueries(backupFilesQuery);
            }}
          />
        )}
        {isOwner && isSet && !isOpen && (
          <Button className="self-start" onClick={() => setOpen(true)}>
            Ganti Sandi Cadangan
          </Button>
        )}
        <ResultLine success={result ? describeChange(result) : false} />
      </div>
    </Panel>
  );
}

function PasswordForm({
  isSet,
  change,
  onDone,
}: {
  isSet: boolean;
  change: (password: string, proof: string) => Promise<PasswordChangeResult>;
  onDone: (result: PasswordChangeResult) => void;
}) {
  const [proof, setProof] = useState('');
  const [password, setPassword] = useState('');
  const [repeated, setRepeated] = useState('');
  const { save, busy, error } = useSave(
    async () => {
      // The checks run in this order and the first one that fails is thrown, so one message shows
      // at a time and the service isn't called.
      const refusal = validateBackupPassword(password);
      if (refusal) throw new Error(refusal);
      if (password !== repeated) throw new Error('Ulangan sandi tidak sama.');
      // Proof is asked for when a password already exists. For a first setting its field isn't
      // rendered and `change` receives an empty proof.
      if (isSet && !proof) throw new Error('Isi sandi cadangan saat ini, sandi akun owner atau PIN owner.');
      return change(password, proof);
    },
    { onDone },
  );
  return (
    <form
      noValidate
      className="flex flex-col gap-3"
      onSubmit={(event) => {
        event.preventDefault();
        save();
      }}
    >
      {isSet && (
        <PasswordField
          label="Sandi cadangan saat ini, sandi akun atau PIN owner"
          value={proof}
          onChange={setProof}
        />
      )}
      <div className="grid gap-3 tegak:grid-cols-2">
        <PasswordField
          label="Sandi cadangan baru (huruf dan angka, min 8)"
          value={password}
          onChange={setPassword}
        />
        <PasswordField label="Ulangi sandi cadangan baru" value={repeated} onChange={setRepeated} />
      </div>
      <ResultLine error={error} />
      <Button
        kind={isSet ? 'garis' : 'aksi'}
        type="submit"
        className="self-start"
        busy={busy && 'Menyimpan...'}
      >
        {isSet ? 'Ganti Sandi Cadangan' : 'Setel Sandi Cadangan'}
      </Button>
    </form>
  );
}

function describeChange({ diamankan, gagal, gagalBungkus }: PasswordChangeResult): string {
  // Each count above zero adds its own sentence; a zero leaves `false`, which the filter drops.
  // With diamankan 2, gagal 0 and gagalBungkus 1 the text has three sentences: saved, 2 locked
  // again, 1 still opening with the previous password.
  return [
    'Sandi cadangan disimpan.',
    diamankan > 0 && `${diamankan} cadangan lama diamankan ulang dengan sandi ini.`,
    gagal > 0 && `${gagal} cadangan lama tidak bisa diamankan di tablet ini.`,
    gagalBungkus > 0 &&
      `${gagalBungkus} cadangan di tablet ini gagal dipindah ke sandi baru dan masih terbuka dengan sandi sebelumnya.`,
  ]
    .filter(Boolean)
    .join(' ');
}
