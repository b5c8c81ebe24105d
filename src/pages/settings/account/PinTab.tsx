import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { PinField } from '@/components/PinField';
import { PasswordField } from '@/components/ui/TextField';
import { useSave } from '@/components/use-save';
import { ownPinProofQuery } from '@/services/accounts/kredensial.queries';
import { changePin } from '@/services/accounts/kredensial.service';
import type { TabHead } from '@/pages/admin/TabScreen';
import { AccountForm } from './AccountForm';

const EMPTY = { proof: '', new: '', repeated: '' };

export function PinTab({ head, userId }: { head: TabHead; userId: string }) {
  const kind = useQuery(ownPinProofQuery(userId));
  const byPassword = kind.data === 'sandi';
  const [typed, setTyped] = useState(EMPTY);
  const [success, setSuccess] = useState('');
  const { save, busy, error } = useSave(
    async () => {
      setSuccess('');
      if (typed.new !== typed.repeated) throw new Error('Konfirmasi PIN tidak sama.');
      const proof = byPassword ? { sandi: typed.proof } : { currentPin: typed.proof };
      await changePin({ userId, newPin: typed.new, ...proof });
      return byPassword ? 'PIN tersimpan di pusat dan berlaku di semua tablet.' : 'PIN berhasil diganti.';
    },
    {
      fallback: 'Gagal mengganti PIN.',
      onDone: (text) => {
        setSuccess(text);
        setTyped(EMPTY);
        // From now on the server may hold a PIN that proves the next change.
        void kind.refetch();
      },
    },
  );
  const field = (key: keyof typeof EMPTY) => ({
    value: typed[key],
    onChange: (value: string) => setTyped({ ...typed, [key]: value }),
  });
  const proven = byPassword ? typed.proof !== '' : typed.proof.length === 6;
  return (
    <AccountForm
      head={head}
      label="Ganti PIN"
      complete={proven && typed.new.length === 6 && typed.repeated.length === 6}
      busy={busy}
      error={error}
      success={success}
      onSubmit={save}
      asideFirst={byPassword}
      aside={
        <>
          {byPassword && (
            <>
              <p className="text-tinta">
                PIN akun ini belum tersimpan di pusat. Ketik sandi dashboard Anda lalu PIN yang ingin dipakai.
                PIN disimpan di pusat dan berlaku di semua tablet. PIN yang sekarang Anda pakai di tablet ini
                boleh diketik lagi.
              </p>
              <p>
                Mendaftar lewat Google dan tidak punya sandi? Keluar, lalu di layar masuk pilih Hubungkan
                dengan Google atau kode. PIN dibuat di sana tanpa sandi.
              </p>
            </>
          )}
          <p>PIN dipakai untuk membuka kunci layar dan menyetujui tindakan sensitif seperti void order.</p>
        </>
      }
    >
      {byPassword ? (
        <PasswordField label="Sandi dashboard" {...field('proof')} />
      ) : (
        <PinField label="PIN lama (6 angka)" {...field('proof')} />
      )}
      <PinField label="PIN baru" {...field('new')} />
      <PinField label="Ulangi PIN baru" {...field('repeated')} />
    </AccountForm>
  );
}
