import { useQuery } from '@tanstack/react-query';
import { Button } from '@/components/ui/Button';
import { LabelValueRow } from '@/components/ui/LabelValueRow';
import { Notice } from '@/components/ui/Notice';
import { Panel } from '@/components/ui/Panel';
import { deviceStatusQuery } from '@/services/device/connection.queries';
import { keteranganPendaftaran } from '@/services/device/perangkat.service';
import { useAppStore } from '@/stores/app.store';
import type { Registration } from './use-registration';
import type { ScreenTask } from './use-screen-task';

/** Whether the server knows this tablet, and by which code. */
export function RegistrationPanel({
  registration,
  task,
  askForOnline,
}: {
  registration: Registration;
  task: ScreenTask;
  askForOnline: () => void;
}) {
  const { data: status } = useQuery(deviceStatusQuery);
  const mode = useAppStore((state) => state.mode);
  const { signIn, register, joiningQuestion, pinPad } = registration;
  if (!status) {
    return (
      <Panel title="Pendaftaran Perangkat">
        <p className="text-tinta-2">Memeriksa...</p>
      </Panel>
    );
  }
  const { deviceCode, ownerEmail } = status;
  // A registration that broke off before the tablet was linked sends nothing yet.
  const isRegistered = status.terdaftar && status.syncAktif;
  return (
    <Panel title="Pendaftaran Perangkat">
      <div className="flex flex-col gap-3">
        <dl className="flex flex-col gap-2">
          <LabelValueRow label="Kode perangkat" value={deviceCode} />
          <LabelValueRow label="Status" value={isRegistered ? 'Terdaftar di server' : 'Belum terdaftar'} />
          {isRegistered && (
            <LabelValueRow
              label="Akun owner tablet"
              value={ownerEmail ? `Akun dasbor ${ownerEmail}` : 'Akun bawaan'}
            />
          )}
        </dl>
        {isRegistered && !ownerEmail && (
          <p className="text-label text-tinta-2">
            Masuk dengan akun owner dasbor di bagian Detail Koneksi supaya tablet ini memakai akun dasbor
            Anda. Penjualan tetap terkirim ke pusat atas nama owner.
          </p>
        )}
        <Explanation kind={keteranganPendaftaran(mode, isRegistered)} code={deviceCode} />
        {!isRegistered && (
          <Button
            kind={signIn && !signIn.conflict ? 'aksi' : 'garis'}
            className="self-start"
            disabled={task.busy || Boolean(signIn?.conflict)}
            busy={task.isRunning('daftar') && 'Mendaftarkan...'}
            // Offline there is no place to sign in at the server.
            onClick={() => (signIn || mode === 'online' ? register() : askForOnline())}
          >
            Daftarkan Perangkat
          </Button>
        )}
      </div>
      {joiningQuestion}
      {pinPad}
    </Panel>
  );
}

function Explanation({ kind, code }: { kind: ReturnType<typeof keteranganPendaftaran>; code: string }) {
  if (kind === 'wajib') {
    return (
      <Notice tone="awas">
        Langkah terakhir: daftarkan perangkat ini.
        <p className="font-biasa">
          Mode Online aktif tetapi perangkat belum punya kode dari server. Transaksi belum akan terkirim.
          Ketuk Daftarkan Perangkat lalu Sync Sekarang. Tanpa kode, dua perangkat bisa mengeluarkan nomor
          order yang sama dan struk pelanggan tidak bisa dibedakan.
        </p>
      </Notice>
    );
  }
  return (
    <p className="text-label text-tinta-2">
      {kind === 'terdaftar' ? (
        <>
          Nomor order dari perangkat ini diawali <strong className="text-tinta">{code}-</strong> sehingga
          tidak akan bentrok dengan perangkat lain di outlet yang sama.
        </>
      ) : (
        <>
          Mode offline penuh — pendaftaran tidak diperlukan. Perangkat memakai kode bawaan{' '}
          <strong className="text-tinta">{code}</strong>.
        </>
      )}
    </p>
  );
}
