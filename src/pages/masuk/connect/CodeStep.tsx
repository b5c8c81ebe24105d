import { QrCode } from 'lucide-react';
import { Button } from '@/components/ui/Button';
import { ResultLine } from '@/components/ui/ResultLine';
import { TextField } from '@/components/ui/TextField';
import { canSignInWithGoogle, normalizePairingCode } from '@/services/device/connect-tablet';
import { GoogleMark } from './GoogleMark';
import type { ConnectTablet } from './use-connect-tablet';

/** Where the way begins: with a code from the dashboard, or the owner's Google account. */
export function CodeStep({
  connect,
  onScan,
  onLeave,
}: {
  connect: ConnectTablet;
  onScan: () => void;
  onLeave: () => void;
}) {
  const { code, tabletName, error, isGoogleBusy } = connect;
  const isValid = normalizePairingCode(code) !== null;
  return (
    <form
      className="flex flex-col gap-4"
      onSubmit={(event) => {
        event.preventDefault();
        if (isValid) void connect.connectByCode();
      }}
    >
      {canSignInWithGoogle() && (
        <>
          <Button
            busy={isGoogleBusy && 'Membuka Google…'}
            icon={<GoogleMark />}
            onClick={() => void connect.chooseGoogleAccount()}
          >
            Masuk dengan Google
          </Button>
          <p className="flex items-center gap-3 text-label text-tinta-2 before:h-px before:flex-1 before:bg-garis after:h-px after:flex-1 after:bg-garis">
            atau pakai kode
          </p>
        </>
      )}
      <div className="flex flex-col gap-4 tegak:ceper:grid tegak:ceper:grid-cols-2 tegak:ceper:items-end">
        <TextField
          label="Kode tablet dari dashboard"
          className="[&_input]:text-center [&_input]:font-mono [&_input]:text-layar [&_input]:tracking-[0.3em]"
          example="K7Q2M9"
          autoComplete="off"
          autoCapitalize="characters"
          autoCorrect="off"
          spellCheck={false}
          enterKeyHint="go"
          value={code}
          onChange={connect.setCode}
        />
        <TextField
          label="Nama tablet ini"
          maxLength={40}
          value={tabletName}
          onChange={connect.setTabletName}
        />
      </div>
      <ResultLine error={error} />
      <Button kind="aksi" type="submit" disabled={!isValid}>
        Hubungkan tablet
      </Button>
      <Button icon={<QrCode className="size-5.5" />} onClick={onScan}>
        Pindai QR dari dashboard
      </Button>
      <p className="text-label text-tinta-2">
        Dengan menghubungkan, transaksi tablet ini dikirim ke pusat supaya laporan dan dashboard Anda terisi.
      </p>
      <Button kind="polos" size="sedang" onClick={onLeave}>
        Kembali ke layar masuk
      </Button>
    </form>
  );
}
