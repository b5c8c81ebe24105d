import { useQuery } from '@tanstack/react-query';
import { MessageCircle, Printer } from 'lucide-react';
import { BottomSheet } from '@/components/ui/BottomSheet';
import { Button } from '@/components/ui/Button';
import { Notice } from '@/components/ui/Notice';
import { QrPlace } from '@/components/ui/QrPlace';
import { ResultLine } from '@/components/ui/ResultLine';
import { useSave } from '@/components/use-save';
import { registeredWhatsAppLink, statusPageLink, type CarWashTicket } from '@/lib/arena/car-wash';
import { drawQr } from '@/lib/money/gambar-qris';
import { openExternalLink } from '@/lib/web/external-link';
import type { OpenCentralBill } from '@/services/bills/central-bill';
import { alamatServerSah } from '@/services/central/server-address';
import { PlateChip } from './PlateChip';

/** What the vehicle's owner takes along: the number, and the code of the page that shows how far it is. */
export function VehicleRegisteredSheet({
  ticket,
  notice,
  business,
  hasCafe,
  paysLater,
  openBill,
  onClose,
  onNext,
}: {
  ticket: CarWashTicket;
  /** What isn't as it was typed. */
  notice: string | false | null;
  business: string;
  /** Takes orders from that page. */
  hasCafe: boolean;
  paysLater: boolean;
  openBill: OpenCentralBill;
  onClose: () => void;
  onNext: () => void;
}) {
  const { unit, jalur, tagihan_kode: code, tagihan_rahasia: secret } = ticket;
  const { data: page, isPending } = useQuery({
    queryKey: ['qr-cuci', jalur],
    queryFn: async () => {
      const link = statusPageLink(await alamatServerSah(), jalur);
      return { link, picture: link && (await drawQr(link)) };
    },
    retry: false,
    gcTime: 0,
  });
  const link = page?.link ?? '';
  const message = link && registeredWhatsAppLink(unit.hp, unit, business, link);
  const printing = useSave(async () => {
    const { printCarWashTicket } = await import('@/arena/print-car-wash-ticket');
    const result = await printCarWashTicket(ticket, business, link, hasCafe);
    if (result.status === 'gagal') throw new Error(`Gagal mencetak: ${result.pesan}`);
    if (result.status === 'tanpa-printer') {
      throw new Error(
        'Printer kasir belum diatur. Atur di Pengaturan Printer, atau tunjukkan QR ini ke pelanggan.',
      );
    }
  });
  const billing = useSave(async () => {
    const refusal = await openBill(unit.order_id);
    if (refusal) throw new Error(refusal);
  });
  return (
    <BottomSheet
      title="Kendaraan tercatat"
      onClose={onClose}
      footer={
        <div className="flex flex-col gap-2">
          <ResultLine error={billing.error} />
          <div className="grid auto-cols-fr grid-flow-col gap-3">
            <Button kind={paysLater ? 'aksi' : 'garis'} className="px-2!" onClick={onNext}>
              Kendaraan berikutnya
            </Button>
            {!paysLater && (
              <Button
                kind="aksi"
                className="px-2!"
                busy={billing.busy && 'Membuka nota…'}
                onClick={() => billing.save()}
              >
                Tagih sekarang
              </Button>
            )}
          </div>
        </div>
      }
    >
      {notice && <Notice tone="awas">{notice}</Notice>}
      <div className="flex flex-col items-center gap-3 text-center text-balance tegak:grid tegak:grid-cols-2 tegak:gap-x-6">
        <div className="flex items-center justify-center gap-4 tegak:flex-col tegak:gap-2">
          <p className="text-label text-tinta-2">
            Nomor antrean
            <b className="block text-uang-besar font-tebal text-tinta">{unit.nomor}</b>
          </p>
          <PlateChip large plate={unit.plat} />
        </div>
        <QrPlace
          picture={page?.picture}
          alt="QR halaman status kendaraan"
          className="size-56 tegak:justify-self-center ceper:size-48"
        >
          {isPending ? 'Menyiapkan QR…' : 'QR belum bisa dibuat. Periksa alamat pusat di Koneksi Sync.'}
        </QrPlace>
        <p className="tegak:col-span-2">
          Pelanggan scan QR ini untuk memantau status cuci
          {hasCafe && code ? ' dan pesan kopi sambil menunggu' : ''}.
          {code && (
            <span className="block text-label text-tinta-2">
              Kode tagihan {code} · kode rahasia {secret}
            </span>
          )}
        </p>
        <div className="flex w-full flex-col gap-2 tegak:col-span-2 tegak:flex-row *:flex-1">
          {message && (
            <Button
              size="sedang"
              icon={<MessageCircle className="size-5" aria-hidden />}
              onClick={() => openExternalLink(message)}
            >
              Kirim link ke WhatsApp pelanggan
            </Button>
          )}
          <Button
            size="sedang"
            icon={<Printer className="size-5" aria-hidden />}
            disabled={!link}
            busy={printing.busy && 'Mencetak…'}
            onClick={() => printing.save()}
          >
            Cetak tanda terima
          </Button>
        </div>
        <div className="tegak:col-span-2">
          <ResultLine
            error={printing.error}
            success={printing.done && 'Tanda terima dikirim ke printer kasir.'}
          />
        </div>
      </div>
    </BottomSheet>
  );
}
