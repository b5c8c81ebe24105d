import { useQuery } from '@tanstack/react-query';
import { AppLogo } from '@/components/AppLogo';
import { Button } from '@/components/ui/Button';
import { Notice } from '@/components/ui/Notice';
import { Panel } from '@/components/ui/Panel';
import { Screen } from '@/components/ui/Screen';
import { pathOf } from '@/lib/shell/screens';
import { APP_VERSION } from '@/lib/web/app-version';
import { openExternalLink } from '@/lib/web/external-link';
import { formatClock } from '@/lib/time';
import {
  checkLatestVersion,
  REASON_OFFLINE,
  REASON_UP_TO_DATE,
  type LatestVersion,
} from '@/services/settings/update.service';
import { useAuthStore } from '@/stores/auth.store';

export function AboutUpdatePage() {
  const signedIn = useAuthStore((state) => state.currentUser !== null);
  const {
    data: check,
    dataUpdatedAt,
    isFetching,
    refetch,
  } = useQuery({
    queryKey: ['versi-terbaru'],
    queryFn: checkLatestVersion,
    meta: { outside: true },
    staleTime: 0,
    gcTime: 0,
  });
  return (
    <Screen
      subtitle="Versi aplikasi dan pemeriksaan pembaruan"
      back={signedIn ? pathOf('allMenus') : pathOf('login')}
    >
      <Panel className="flex items-center gap-4">
        <AppLogo withName={false} />
        <div className="min-w-0 flex-1">
          <p className="text-judul font-tebal">Sorvena POS</p>
          <p className="text-tinta-2">Versi {APP_VERSION.nama}</p>
        </div>
        <p className="text-label text-tinta-2">build {APP_VERSION.kode}</p>
      </Panel>
      {check?.newer ? (
        <NewVersion latest={check.latest} />
      ) : (
        <Panel className="flex flex-col items-start gap-4">
          {!isFetching && check && <Outcome reason={check.reason} />}
          <div className="flex w-full flex-wrap items-center justify-between gap-4">
            <p className="text-tinta-2">
              {isFetching
                ? 'Memeriksa versi terbaru ke server…'
                : `Terakhir diperiksa ${formatClock(new Date(dataUpdatedAt))}`}
            </p>
            <Button busy={isFetching && 'Memeriksa…'} onClick={() => void refetch()}>
              Cek Pembaruan
            </Button>
          </div>
        </Panel>
      )}
    </Screen>
  );
}

function NewVersion({ latest }: { latest: LatestVersion }) {
  return (
    <Panel title="Versi baru tersedia">
      <div className="flex flex-col gap-3">
        <p className="font-tebal">Versi {latest.version_name}</p>
        {latest.catatan && (
          <div className="rounded-tombol bg-baki px-4 py-3">
            <p className="text-label font-tebal">Yang baru:</p>
            <p className="whitespace-pre-line">{latest.catatan}</p>
          </div>
        )}
        <p className="text-tinta-2">
          Berkasnya diunduh lewat peramban. Setelah selesai, ketuk berkasnya untuk memasang — data di
          perangkat ini tidak terhapus.
        </p>
        <Button kind="aksi" className="self-end" onClick={() => openExternalLink(latest.download_url)}>
          Update Sekarang
        </Button>
      </div>
    </Panel>
  );
}

function Outcome({ reason }: { reason: string }) {
  if (reason === REASON_UP_TO_DATE) {
    return <p className="font-tebal text-baik">✓ Aplikasi Anda sudah versi terbaru.</p>;
  }
  return (
    <Notice tone={reason === REASON_OFFLINE ? 'putus' : 'awas'}>
      {reason === REASON_OFFLINE
        ? 'Tidak ada koneksi internet. Sambungkan dulu lalu coba lagi.'
        : 'Gagal memeriksa ke server. Coba lagi sebentar.'}
    </Notice>
  );
}
