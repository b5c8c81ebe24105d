import { useState } from 'react';
import { useNavigate } from 'react-router';
import { pathOf } from '@/lib/shell/screens';
import { changePin } from '@/services/accounts/kredensial.service';
import { PinField } from './PinField';
import { Button } from './ui/Button';
import { Notice } from './ui/Notice';
import { ResultLine } from './ui/ResultLine';
import { PasswordField } from './ui/TextField';
import { useSave } from './use-save';

/** The way out of every PIN that the central server doesn't accept: a new one, without a password. */
function useConnectRoute(): () => void {
  const navigate = useNavigate();
  return () => void navigate(`${pathOf('connectTablet')}?hubungkan=1`);
}

export function ForgotPinLink() {
  return (
    <Button kind="polos" size="sedang" onClick={useConnectRoute()}>
      Lupa PIN atau PIN tidak cocok? Hubungkan dengan Google atau kode
    </Button>
  );
}

export function UnknownAccountNotice() {
  return (
    <div className="flex flex-col gap-3">
      <Notice tone="awas">Akun di tablet ini belum dikenal pusat.</Notice>
      <p>
        Akun yang dipakai masuk sekarang hanya ada di tablet ini, jadi PIN-nya selalu ditolak pusat. Hubungkan
        tablet dengan Google atau kode, lalu masuk dengan akun owner Anda.
      </p>
      <Button kind="aksi" onClick={useConnectRoute()}>
        Hubungkan dengan Google atau kode
      </Button>
    </div>
  );
}

/** For a superior whose PIN only this tablet knows. Hands over the one that is at the server then. */
export function CreateCentralPinForm({
  userId,
  peran,
  onDone,
}: {
  userId: string;
  peran: string;
  onDone: (pin: string) => void;
}) {
  const role = peran === 'manager' ? 'manajer' : 'owner';
  const connect = useConnectRoute();
  const [isOpen, setOpen] = useState(false);
  const [sandi, setSandi] = useState('');
  const [pin, setPin] = useState('');
  const [repeated, setRepeated] = useState('');
  const { save, busy, error } = useSave(
    async () => {
      if (pin !== repeated) throw new Error('Ulangan PIN tidak sama.');
      await changePin({ userId, sandi, newPin: pin, walauOffline: true });
      return pin;
    },
    { fallback: 'PIN belum bisa disimpan. Coba lagi.', onDone },
  );
  const isComplete = sandi !== '' && pin.length === 6 && repeated.length === 6;
  return (
    <div className="flex flex-col gap-3">
      <Notice tone="awas">PIN {role} belum tersimpan di pusat.</Notice>
      <p className="text-label">
        PIN yang Anda pakai masuk di tablet ini baru tersimpan di tablet ini saja. Buat PIN {role} di pusat
        supaya bisa membuka dashboard, Pengaturan Arena dan laporan gabungan. PIN ini juga berlaku untuk masuk
        di semua tablet.
      </p>
      {isOpen ? (
        <form
          className="flex flex-col gap-3"
          onSubmit={(event) => {
            event.preventDefault();
            if (isComplete) save();
          }}
        >
          <PasswordField label="Sandi dashboard" value={sandi} onChange={setSandi} />
          <div className="grid gap-3 tegak:grid-cols-2">
            <PinField label="PIN baru 6 angka" value={pin} onChange={setPin} />
            <PinField label="Ulangi PIN baru" value={repeated} onChange={setRepeated} />
          </div>
          <p className="text-label text-tinta-2">
            PIN yang sekarang Anda pakai di tablet ini boleh diketik lagi.
          </p>
          <ResultLine error={error} />
          <Button kind="aksi" type="submit" disabled={!isComplete} busy={busy && 'Menyimpan…'}>
            Simpan PIN
          </Button>
        </form>
      ) : (
        <Button kind="aksi" onClick={() => setOpen(true)}>
          Buat PIN {role}
        </Button>
      )}
      <Button kind="polos" size="sedang" onClick={connect}>
        Tidak punya sandi? Buat PIN dengan Google atau kode
      </Button>
    </div>
  );
}
