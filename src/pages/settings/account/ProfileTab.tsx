import { useState } from 'react';
import { Avatar } from '@/components/ui/Avatar';
import { TextField } from '@/components/ui/TextField';
import { useSave } from '@/components/use-save';
import type { Tables } from '@/db/rows';
import { saveDisplayName } from '@/services/accounts/kredensial.service';
import type { TabHead } from '@/pages/admin/TabScreen';
import { AccountForm } from './AccountForm';

export function ProfileTab({ head, user }: { head: TabHead; user: Tables['users'] }) {
  const [name, setName] = useState(user.name);
  const { save, busy, done, error } = useSave(() => saveDisplayName(user.id, name));
  const trimmed = name.trim();
  return (
    <AccountForm
      head={head}
      label="Simpan Nama"
      complete={trimmed !== '' && trimmed !== user.name}
      busy={busy}
      error={error}
      success={done && 'Nama tersimpan. Akan terlihat setelah login berikutnya.'}
      onSubmit={save}
      asideFirst
      aside={
        <div className="flex items-center gap-3">
          <Avatar name={user.name} />
          <p className="min-w-0">
            <span className="block text-kecil text-tinta-2">Masuk sebagai</span>
            <strong className="block text-isi font-tebal wrap-anywhere text-tinta">{user.name}</strong>
            <span className="block wrap-anywhere">
              {user.email || '(tanpa email)'} · {user.role}
            </span>
          </p>
        </div>
      }
    >
      <TextField label="Nama tampilan" autoComplete="off" value={name} onChange={setName} />
    </AccountForm>
  );
}
