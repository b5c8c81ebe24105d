import { BellRing } from 'lucide-react';
import { useSyncExternalStore } from 'react';
import {
  getPushStatus,
  onPushStatusChange,
  playOrderChime,
  retryPushSetup,
  type PushStatus,
} from '@/services/settings/push-notification.service';
import { Button } from './ui/Button';
import { Panel } from './ui/Panel';
import { useAct } from './use-act';

const STATUS_TEXTS: Record<PushStatus, [title: string, explanation: string]> = {
  aktif: ['Menyala', 'Pesanan baru tetap berbunyi walau aplikasi ditutup atau layar terkunci.'],
  pusat_belum: [
    'Belum aktif di pusat',
    'Perangkat ini sudah siap. Notifikasi mulai berbunyi begitu pusat selesai disiapkan.',
  ],
  menunggu: ['Menyambungkan', 'Izin sudah diberikan. Menunggu tersambung ke pusat.'],
  ditolak: ['Izin ditolak', 'Buka Setelan Android, pilih Aplikasi, Sorvena, Notifikasi, lalu nyalakan.'],
  gagal: [
    'Belum bisa dipakai',
    'Perangkat ini belum bisa menerima notifikasi. Pastikan layanan Google Play aktif dan internet tersambung, lalu coba lagi.',
  ],
  tidak_didukung: ['Tidak tersedia', 'Notifikasi hanya ada di aplikasi Android.'],
  belum: ['Belum dinyalakan', 'Nyalakan supaya pesanan baru berbunyi walau aplikasi ditutup.'],
};

/** Whether this device rings for orders from outside, and what to do when it doesn't. */
export function PushNotificationSection() {
  const status = useSyncExternalStore(onPushStatusChange, getPushStatus);
  const { act, busy } = useAct();
  const [title, explanation] = STATUS_TEXTS[status];
  return (
    <Panel title="Notifikasi pesanan masuk">
      <div className="flex flex-col gap-4">
        <div className="flex gap-3">
          <BellRing
            className={`size-6 shrink-0 ${status === 'aktif' ? 'text-baik' : 'text-awas'}`}
            aria-hidden
          />
          <div>
            <p className="font-tebal">{title}</p>
            <p className="text-label text-tinta-2">{explanation}</p>
          </div>
        </div>
        <div className="flex flex-wrap gap-3">
          {(status === 'belum' || status === 'gagal') && (
            <Button busy={busy && 'Memproses…'} onClick={() => act(retryPushSetup)}>
              Nyalakan notifikasi
            </Button>
          )}
          <Button onClick={() => void playOrderChime()}>Coba bunyi</Button>
        </div>
        <p className="text-kecil text-tinta-2">
          Di HP Xiaomi, Oppo, Vivo atau Realme, matikan penghemat baterai untuk Sorvena supaya notifikasi
          tidak terlambat: Setelan, Aplikasi, Sorvena, Penghemat baterai, pilih Tanpa batasan. Bunyi mengikuti
          volume dering HP.
        </p>
      </div>
    </Panel>
  );
}
