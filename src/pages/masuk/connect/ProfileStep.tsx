import { Button } from '@/components/ui/Button';
import { ResultLine } from '@/components/ui/ResultLine';
import { TextField } from '@/components/ui/TextField';
import type { ConnectTablet } from './use-connect-tablet';

const SHORTEST_NAME = 2;
const FEWEST_DIGITS = 10;

/** A Google account without a business makes one here. */
export function ProfileStep({ connect }: { connect: ConnectTablet }) {
  const { profile, google, error } = connect;
  const change = (changes: Partial<typeof profile>) => connect.setProfile({ ...profile, ...changes });
  const isComplete =
    profile.namaUsaha.trim().length >= SHORTEST_NAME &&
    profile.namaPemilik.trim().length >= SHORTEST_NAME &&
    profile.telepon.replace(/\D/g, '').length >= FEWEST_DIGITS;
  return (
    <form
      className="flex flex-col gap-4"
      onSubmit={(event) => {
        event.preventDefault();
        if (isComplete) void connect.sendProfile();
      }}
    >
      <p>{google?.email || 'Akun Google ini'} belum punya usaha di Sorvena.</p>
      <TextField
        label="Nama usaha"
        maxLength={80}
        example="Kopi Senja"
        value={profile.namaUsaha}
        onChange={(namaUsaha) => change({ namaUsaha })}
      />
      <TextField
        label="Nama owner"
        maxLength={60}
        value={profile.namaPemilik}
        onChange={(namaPemilik) => change({ namaPemilik })}
      />
      <TextField
        label="Nomor WhatsApp"
        type="tel"
        maxLength={20}
        example="0812 3456 7890"
        value={profile.telepon}
        onChange={(typed) => change({ telepon: typed.replace(/[^\d+ -]/g, '') })}
      />
      <TextField
        label="Kode referal, bila ada"
        maxLength={20}
        autoComplete="off"
        value={profile.kodeReferal}
        onChange={(typed) => change({ kodeReferal: typed.toUpperCase() })}
      />
      <ResultLine error={error} />
      <Button kind="aksi" type="submit" disabled={!isComplete}>
        Buat usaha dan hubungkan tablet
      </Button>
      <Button kind="polos" size="sedang" onClick={connect.leaveProfile}>
        Kembali
      </Button>
    </form>
  );
}
