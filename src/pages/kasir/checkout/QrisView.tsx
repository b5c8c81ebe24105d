import { useQuery } from '@tanstack/react-query';
import { CircleCheck } from 'lucide-react';
import { useState } from 'react';
import { Notice } from '@/components/ui/Notice';
import { formatRupiah } from '@/lib/money/money';
import { payableQrisQuery } from '@/services/payment/qris-code.queries';
import { qrisImageMissingMessage } from '@/services/settings/qris-picture.service';
import type { useAppStore } from '@/stores/app.store';

type Outlet = NonNullable<ReturnType<typeof useAppStore.getState>['outlet']>;

/** The code that the guest scans: with the amount inside, or as the merchant's bank has printed it. */
export function QrisView({ outlet, amount }: { outlet: Outlet; amount: number }) {
  const { data: code, isPending } = useQuery({ ...payableQrisQuery(outlet, amount), enabled: amount >= 1 });
  const [brokenSource, setBrokenSource] = useState<string | null>(null);

  if (amount < 1) {
    return (
      <p className="rounded-tombol bg-baki p-4 text-center text-balance">
        Tidak ada tagihan yang perlu dibayar lewat QRIS.
      </p>
    );
  }
  if (isPending) {
    // As high as the code and what is said of it, so that no button below moves once they come.
    return <div aria-busy aria-label="Memuat QRIS" className="mx-auto h-100 w-74 rounded-kartu bg-baki" />;
  }
  if (!code || code.src === brokenSource) {
    return (
      <Notice tone="awas">
        {outlet.qris_image_path || outlet.qris_image_url ? (
          qrisImageMissingMessage(outlet)
        ) : (
          <>
            <p className="font-tebal">Gambar QRIS belum diunggah</p>
            <p>Unggah QRIS dari penerbit di Pengaturan Outlet → QRIS</p>
          </>
        )}
      </Notice>
    );
  }
  return (
    <div className="flex flex-col gap-3">
      {code.kind === 'statis' && code.alasan && (
        <Notice tone="awas">
          Nominal otomatis tidak aktif: {code.alasan} Minta tamu mengetik nominal {formatRupiah(amount)}.
        </Notice>
      )}
      <div className="mx-auto w-74 rounded-kartu bg-alas-kode p-2 inset-ring inset-ring-garis">
        <img
          src={code.src}
          alt={code.kind === 'nominal' ? `QRIS ${formatRupiah(amount)}` : 'QRIS outlet'}
          onError={() => setBrokenSource(code.src)}
          className="max-h-90 w-full object-contain"
        />
      </div>
      <div className="text-center text-balance">
        {code.nama && <p className="font-tebal">{code.nama}</p>}
        {code.kind === 'nominal' && (
          <>
            <p className="text-label text-tinta-2">NMID {code.nmid}</p>
            <p className="py-1 text-label font-tebal text-baik">
              <CircleCheck className="mr-1 mb-0.5 inline size-4.5" aria-hidden />
              Nominal {formatRupiah(amount)} sudah otomatis terisi
            </p>
          </>
        )}
        <p className="text-label text-tinta-2">Minta pelanggan scan QRIS di atas</p>
      </div>
    </div>
  );
}
