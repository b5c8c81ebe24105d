import { useState } from 'react';
import { PasswordField } from '@/components/ui/TextField';
import { useSave } from '@/components/use-save';
import { CHANGE_PASSWORD_MIN_LENGTH, changePassword } from '@/services/accounts/kredensial.service';
import type { TabHead } from '@/pages/admin/TabScreen';
import { AccountForm } from './AccountForm';

const EMPTY = { current: '', new: '', repeated: '' };

export function PasswordTab({ head, userId }: { head: TabHead; userId: string }) {
  const [typed, setTyped] = useState(EMPTY);
  const { save, busy, done, error } = useSave(
    async () => {
      if (typed.new !== typed.repeated) throw new Error('Konfirmasi password tidak sama.');
      await changePassword({ userId, currentPassword: typed.current, newPassword: typed.new });
    },
    { fallback: 'Gagal mengganti password.', onDone: () => setTyped(EMPTY) },
  );
  const field = (key: keyof typeof EMPTY) => ({
    value: typed[key],
    onChange: (value: string) => setTyped({ ...typed, [key]: value }),
  });
  return (
    <AccountForm
      head={head}
      label="Ganti Password"
      complete={Object.values(typed).every(Boolean)}
      busy={busy}
      error={error}
      success={done && 'Password berhasil diganti.'}
      onSubmit={save}
      aside="Password lama wajib dimasukkan. Perubahan tercatat di Audit Log — kalau ada yang mengubah kredensial diam-diam, jejaknya terlihat."
    >
      <PasswordField label="Password lama" {...field('current')} />
      <PasswordField
        label={`Password baru (min. ${CHANGE_PASSWORD_MIN_LENGTH} karakter)`}
        {...field('new')}
      />
      <PasswordField label="Ulangi password baru" {...field('repeated')} />
    </AccountForm>
  );
}
