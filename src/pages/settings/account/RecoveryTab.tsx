import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { SelectField } from '@/components/ui/SelectField';
import { PasswordField, TextField } from '@/components/ui/TextField';
import { useSave } from '@/components/use-save';
import type { Tables } from '@/db/rows';
import { isPinLoginRole } from '@/lib/people/hak-akses';
import { securityQuestionQuery } from '@/services/accounts/kredensial.queries';
import { setSecurityQuestion } from '@/services/accounts/kredensial.service';
import type { TabHead } from '@/pages/admin/TabScreen';
import { AccountForm } from './AccountForm';

const SECURITY_QUESTION_PRESETS = [
  'Nama panggilan masa kecil Anda?',
  'Nama jalan tempat Anda lahir?',
  'Nama hewan peliharaan pertama?',
  'Nama guru favorit di sekolah dasar?',
  'Menu pertama yang Anda jual?',
] as const;
const CUSTOM = '__custom__';
const QUESTION_OPTIONS = [
  ...SECURITY_QUESTION_PRESETS.map((question) => ({ value: question as string, label: question as string })),
  { value: CUSTOM, label: 'Tulis pertanyaan sendiri…' },
];

/** The question that gives back a forgotten PIN. */
export function RecoveryTab({ head, user }: { head: TabHead; user: Tables['users'] }) {
  const userId = user.id;
  const stored = useQuery(securityQuestionQuery(userId));
  const [choice, setChoice] = useState<string>(SECURITY_QUESTION_PRESETS[0]);
  const [ownQuestion, setOwnQuestion] = useState('');
  const [answer, setAnswer] = useState('');
  const [currentSecret, setCurrentSecret] = useState('');
  const question = choice === CUSTOM ? ownQuestion : choice;
  const { save, busy, done, error } = useSave(
    () => setSecurityQuestion({ userId, question, answer, currentSecret }),
    {
      onDone: () => {
        setAnswer('');
        setCurrentSecret('');
        void stored.refetch();
      },
    },
  );
  return (
    <AccountForm
      head={head}
      label={stored.data ? 'Perbarui Pertanyaan' : 'Simpan Pertanyaan'}
      complete={question.trim() !== '' && answer.trim().length >= 3 && currentSecret !== ''}
      busy={busy}
      error={error}
      success={done && 'Pertanyaan keamanan tersimpan.'}
      onSubmit={save}
      aside={
        <>
          {stored.data && (
            <div className="rounded-tombol bg-baki px-4 py-3">
              <p className="text-kecil text-tinta-2">Pertanyaan aktif</p>
              <p className="text-isi font-tegas text-tinta">{stored.data}</p>
            </div>
          )}
          <p>
            Untuk tablet yang tidak tersambung ke pusat, pertanyaan ini dipakai tombol Lupa PIN di layar masuk
            bila Anda lupa PIN dan tidak ada owner lain yang bisa mengatur ulang. Tanpa itu jalan keluarnya
            hanya menghapus data lokal beserta seluruh riwayat transaksi. Akun yang tersambung ke pusat
            dipulihkan atasan. Owner membuat PIN baru dengan Hubungkan dengan Google atau kode di layar masuk.
          </p>
          <p>
            Jawaban disimpan dalam bentuk teracak, bukan teks biasa. Kalau perangkat hilang, orang yang
            membuka databasenya tidak bisa membaca jawaban Anda.
          </p>
        </>
      }
    >
      <SelectField label="Pertanyaan" options={QUESTION_OPTIONS} value={choice} onChange={setChoice} />
      {choice === CUSTOM && (
        <TextField label="Pertanyaan Anda" autoComplete="off" value={ownQuestion} onChange={setOwnQuestion} />
      )}
      <TextField
        label="Jawaban"
        autoComplete="off"
        hint="Huruf besar/kecil dan spasi berlebih diabaikan saat pemulihan."
        value={answer}
        onChange={setAnswer}
      />
      <PasswordField
        label="Password atau PIN Anda (verifikasi)"
        hint={user.password_hash && !isPinLoginRole(user.role) && 'Untuk akun Anda: password, bukan PIN.'}
        value={currentSecret}
        onChange={setCurrentSecret}
      />
    </AccountForm>
  );
}
