import { useQuery } from '@tanstack/react-query';
import type { CarWashActor } from '@/arena/car-wash';
import { BottomSheet } from '@/components/ui/BottomSheet';
import { QrPlace } from '@/components/ui/QrPlace';
import { messageOf } from '@/lib/message-of';
import { drawQr } from '@/lib/money/gambar-qris';

/** The page that shows the queue to those who wait. */
export function WaitingRoomTvSheet({
  actor,
  outlet,
  onClose,
}: {
  actor: CarWashActor | null;
  outlet: string;
  onClose: () => void;
}) {
  const { data: page, error } = useQuery({
    queryKey: ['cuci-tv'],
    queryFn: async () => {
      const { fetchTvAddress } = await import('@/arena/car-wash');
      const address = await fetchTvAddress(actor);
      return { address, picture: await drawQr(address) };
    },
    meta: { outside: true },
    staleTime: Number.POSITIVE_INFINITY,
    retry: 1,
  });
  return (
    <BottomSheet title="Layar TV ruang tunggu" subtitle={outlet} onClose={onClose}>
      {/* In low windows the code stands beside what is said of it. */}
      <div className="flex flex-col items-center gap-4 text-center text-balance tegak:pendek:flex-row tegak:pendek:text-left">
        <QrPlace picture={page?.picture} alt="QR layar TV">
          {error ? messageOf(error) : 'Menyiapkan alamat…'}
        </QrPlace>
        <div className="flex flex-col gap-3">
          <p className="min-h-[2lh] font-tebal tegak:min-h-[1lh] wrap-anywhere select-text">
            {page?.address}
          </p>
          <p className="text-label">
            Buka alamat ini di browser TV, tablet besar atau laptop yang tersambung ke TV. Pelanggan melihat
            nomor antre dan kendaraan yang selesai dipanggil di layar, lengkap dengan suara. Plat hanya tampil
            sebagian, nama dan nomor HP tidak tampil.
          </p>
          <p className="text-label text-tinta-2">Di TV, ketuk layar sekali supaya suara panggilan menyala.</p>
        </div>
      </div>
    </BottomSheet>
  );
}
