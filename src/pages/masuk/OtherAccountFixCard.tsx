import { useState } from 'react';
import { ResultLine } from '@/components/ui/ResultLine';
import { Button } from '@/components/ui/Button';
import { ConfirmDialog } from '@/components/ui/ConfirmDialog';
import { Panel } from '@/components/ui/Panel';
import { useSave } from '@/components/use-save';
import { isOwnerOrManager, ROLE_LABELS, type Role } from '@/lib/people/hak-akses';
import type { CredentialStatus } from '@/services/accounts/akun-bawaan';
import { deactivateBuiltInAccount } from '@/services/accounts/kredensial-bawaan.service';
import { CredentialForm } from './CredentialForm';

/** Another account that still opens with secrets known everywhere: renew them, or close it. */
export function OtherAccountFixCard({
  user,
  status,
  actorId,
  onDone,
}: CredentialStatus['lain'][number] & { actorId: string; onDone: () => unknown }) {
  const [step, setStep] = useState<'choose' | 'renew' | 'confirm'>('choose');
  const { save, busy, error } = useSave(() => deactivateBuiltInAccount(user.id, actorId), {
    fallback: 'Gagal menonaktifkan.',
    onDone,
  });
  return (
    <Panel className="flex flex-col gap-3">
      <div>
        <h2 className="font-tebal">{user.name}</h2>
        <p className="text-label break-words text-tinta-2">
          {ROLE_LABELS[user.role as Role] ?? user.role} ·{' '}
          {user.email?.trim() || 'akun bawaan dari tablet lain'}
        </p>
      </div>
      {step === 'renew' ? (
        <>
          <CredentialForm
            targetId={user.id}
            actorId={actorId}
            asks={{ password: status.sandi && isOwnerOrManager(user.role), pin: true }}
            label="Simpan PIN baru"
            onDone={onDone}
          />
          <Button kind="polos" size="sedang" className="-mt-1 -mb-2" onClick={() => setStep('choose')}>
            Batal
          </Button>
        </>
      ) : (
        <div className="grid grid-cols-2 gap-3">
          <Button size="sedang" busy={busy && 'Menyimpan…'} onClick={() => setStep('confirm')}>
            Nonaktifkan
          </Button>
          <Button size="sedang" disabled={busy} onClick={() => setStep('renew')}>
            Beri PIN baru
          </Button>
        </div>
      )}
      <ResultLine error={error} />
      {step === 'confirm' && (
        <ConfirmDialog
          danger
          title={`Nonaktifkan akun ${user.name}?`}
          message="Akunnya tidak bisa dipakai masuk sampai diaktifkan lagi dari menu Karyawan."
          confirmLabel="Nonaktifkan"
          onCancel={() => setStep('choose')}
          onConfirm={() => {
            setStep('choose');
            save();
          }}
        />
      )}
    </Panel>
  );
}
