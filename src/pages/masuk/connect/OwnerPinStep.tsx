import { useState } from 'react';
import { PersonPin } from '@/components/PersonPin';
import { Button } from '@/components/ui/Button';
import { Notice } from '@/components/ui/Notice';
import { messageOf } from '@/lib/message-of';
import { periksaBentukPin } from '@/services/accounts/akun-pin.service';
import type { Connected } from '@/services/device/connect-tablet';
import { sampleCleanupMessage, type SampleCleanupReport } from '@/services/device/sample-cleanup';

/** The owner's PIN at the server: the one that is there, or a new one typed twice. */
export function OwnerPinStep({
  connected: { namaUsaha, pengguna, punyaPin, tetapDi },
  cleanup,
  onKeep,
  onSave,
}: {
  connected: Connected;
  /** What became of the examples, when this was the first time. */
  cleanup: SampleCleanupReport | null;
  onKeep: () => Promise<void>;
  onSave: (pin: string) => Promise<string>;
}) {
  const [typed, setTyped] = useState('');
  const [first, setFirst] = useState('');
  const [error, setError] = useState('');
  const [isBusy, setBusy] = useState(false);
  /** The server may be out of reach for hours, or the ticket too old: the tablet is connected all the same. */
  const [mayLeave, setMayLeave] = useState(punyaPin);

  const startOver = (text: string) => {
    setFirst('');
    setTyped('');
    setError(text);
  };
  const enter = async (pin: string) => {
    setError('');
    if (!first) {
      try {
        periksaBentukPin(pin);
      } catch (refusal) {
        return startOver(messageOf(refusal));
      }
      setFirst(pin);
      return setTyped('');
    }
    if (pin !== first) return startOver('PIN kedua tidak sama. Ulangi dari awal.');
    setBusy(true);
    const refusal = await onSave(pin).catch(messageOf);
    setBusy(false);
    if (!refusal) return;
    setMayLeave(true);
    startOver(refusal);
  };

  const prompt = first
    ? 'Ketik PIN sekali lagi'
    : punyaPin
      ? 'Atau buat PIN baru untuk owner'
      : 'Buat PIN owner, 6 angka';
  return (
    <PersonPin
      caption={prompt}
      name={pengguna.nama || pengguna.email}
      note="PIN ini dipakai owner untuk masuk di semua tablet usaha Anda."
      pin={typed}
      onChange={setTyped}
      onSubmit={(pin) => void enter(pin)}
      busy={isBusy}
      error={error}
    >
      {mayLeave && !first && !typed && (
        <Button
          busy={isBusy && 'Sebentar…'}
          onClick={() => {
            setBusy(true);
            void onKeep();
          }}
        >
          {punyaPin ? 'Pakai PIN saya yang sudah ada' : 'Lewati, buat PIN nanti'}
        </Button>
      )}
      <Notice tone={tetapDi ? 'awas' : 'baik'}>
        Terhubung ke {namaUsaha || 'usaha Anda'} sebagai {pengguna.nama || pengguna.email}.
        {tetapDi &&
          ` Tablet ini tetap di outlet ${tetapDi}. Untuk memindahkannya, lakukan Reset Penuh Tablet di bagian bawah menu Koneksi Sync, lalu ketik kode baru.`}
        {cleanup && ` ${sampleCleanupMessage(cleanup)}`}
      </Notice>
    </PersonPin>
  );
}
