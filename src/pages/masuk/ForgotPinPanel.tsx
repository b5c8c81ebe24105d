import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { useNavigate } from 'react-router';
import { Button } from '@/components/ui/Button';
import { Notice } from '@/components/ui/Notice';
import { TextField } from '@/components/ui/TextField';
import { useSave } from '@/components/use-save';
import { akunDikelolaPusat } from '@/services/accounts/akun-pin.service';
import {
  getSecurityQuestion,
  PESAN_PIN_DIATUR_PUSAT,
  resetPinBySecurityAnswer,
} from '@/services/accounts/kredensial.service';
import { PinField } from '@/components/PinField';
import { ResultLine } from '@/components/ui/ResultLine';
import { pathOf } from '@/lib/shell/screens';

/** A new PIN for whoever knows the answer to their own question. */
export function ForgotPinPanel({ userId, onDone }: { userId: string; onDone: () => void }) {
  const navigate = useNavigate();
  const account = useQuery({
    queryKey: ['forgotten-pin', userId],
    queryFn: async () => {
      if (await akunDikelolaPusat(userId).catch(() => false)) return { atServer: true, question: null };
      return { atServer: false, question: await getSecurityQuestion(userId).catch(() => null) };
    },
    gcTime: 0,
  });
  return (
    <section className="flex flex-col gap-4 rounded-kartu bg-kertas p-4">
      <h2 className="text-judul font-tebal">Lupa PIN</h2>
      {!account.data ? (
        <p className="text-tinta-2">Memeriksa akun…</p>
      ) : account.data.atServer ? (
        <>
          <p>{PESAN_PIN_DIATUR_PUSAT}</p>
          <Button onClick={() => void navigate(`${pathOf('connectTablet')}?hubungkan=1`)}>
            Saya owner: buat PIN baru dengan Google atau kode
          </Button>
        </>
      ) : account.data.question ? (
        <AnswerForm userId={userId} question={account.data.question} />
      ) : (
        <p>
          Akun ini belum menyetel pertanyaan keamanan. Minta owner atau manajer mengatur ulang PIN Anda di
          menu Karyawan.
        </p>
      )}
      <Button kind="polos" size="sedang" onClick={onDone}>
        Kembali
      </Button>
    </section>
  );
}

function AnswerForm({ userId, question }: { userId: string; question: string }) {
  const [answer, setAnswer] = useState('');
  const [pin, setPin] = useState('');
  const [repeated, setRepeated] = useState('');
  const { save, busy, done, error } = useSave(
    async () => {
      if (pin !== repeated) throw new Error('Ulangan PIN tidak sama.');
      await resetPinBySecurityAnswer({ userId, answer, newPin: pin });
    },
    { fallback: 'PIN belum bisa diganti.' },
  );

  if (done) return <Notice tone="baik">PIN baru tersimpan. Masuk dengan PIN baru.</Notice>;
  const complete = answer.trim() !== '' && pin.length === 6 && repeated.length === 6;
  return (
    <form
      className="flex flex-col gap-3"
      onSubmit={(event) => {
        event.preventDefault();
        if (complete) save();
      }}
    >
      <p className="font-tegas">{question}</p>
      <TextField label="Jawaban" autoComplete="off" value={answer} onChange={setAnswer} />
      <PinField label="PIN baru, 6 angka" value={pin} onChange={setPin} />
      <PinField label="Ulangi PIN baru" value={repeated} onChange={setRepeated} />
      <ResultLine error={error} />
      <Button kind="aksi" type="submit" disabled={!complete} busy={busy && 'Menyimpan…'}>
        Simpan PIN baru
      </Button>
    </form>
  );
}
