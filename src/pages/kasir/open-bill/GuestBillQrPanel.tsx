import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { BottomSheet } from '@/components/ui/BottomSheet';
import { Button } from '@/components/ui/Button';
import { Notice } from '@/components/ui/Notice';
import { QrPlace } from '@/components/ui/QrPlace';
import { showToast } from '@/components/ui/Toast';
import { useAct } from '@/components/use-act';
import { messageOf } from '@/lib/message-of';
import { drawQr } from '@/lib/money/gambar-qris';
import type { PelangganPusat } from '@/services/customers/pelanggan-pusat';
import {
  billNameQuery,
  gantiRahasiaTagihan,
  infoTagihanNota,
  siapkanTagihanQr,
} from '@/services/bills/guest-bill';
import { currentUserId } from '@/stores/auth.store';
import { recallPrinter } from '@/stores/recall-printer';

/** With this code guests add to their bill from their own phones; it is paid once, at the counter. */
export function GuestBillQrPanel({
  orderId,
  opensBill = false,
  kept,
  onClose,
}: {
  orderId: string;
  /** Asks the server to open the bill to guests first. */
  opensBill?: boolean;
  /** Nobody has asked for it: the bill has just been kept, for a buyer who may have a code to read out. */
  kept?: { buyer: Pick<PelangganPusat, 'hp' | 'kode'> | null };
  onClose: () => void;
}) {
  const [progress, setProgress] = useState('Memuat…');
  const { act, busy } = useAct();
  const opening = useQuery({
    queryKey: ['buka-tagihan-tamu', orderId],
    queryFn: async () => {
      await siapkanTagihanQr(orderId, setProgress);
      return true;
    },
    enabled: opensBill,
    meta: { outside: true },
    retry: false,
    gcTime: 0,
  });
  const shown = useQuery({
    queryKey: ['tagihan-tamu', orderId],
    queryFn: async () => {
      const info = await infoTagihanNota(orderId);
      if (!info) throw new Error('QR belum bisa dibuat. Coba lagi sebentar lagi.');
      return { ...info, picture: info.tautanGabung && (await drawQr(info.tautanGabung)) };
    },
    enabled: !opensBill || opening.isSuccess,
    retry: false,
    gcTime: 0,
  });
  const { data } = shown;
  const { error, isFetching, refetch } = opening.error ? opening : shown;
  const renew = () =>
    act(async () => {
      await gantiRahasiaTagihan(data!.tagihanId);
      showToast('Kode rahasia sudah diganti. HP yang sudah tergabung tetap tergabung.');
    });
  const print = () =>
    act(async () => {
      await recallPrinter(['kasir']);
      const { cetakSlipQrTagihan, pesanCetakSlipQr } =
        await import('@/services/printing/slip-qr-tagihan.service');
      const result = await cetakSlipQrTagihan(orderId, currentUserId());
      showToast(pesanCetakSlipQr(result), { failed: result.status !== 'tercetak' });
    });
  const { data: name } = useQuery(billNameQuery(orderId));
  const isMissing = data ? !data.picture : Boolean(error);
  // The server may take seconds. What it tells has its place from the start, so that no button leaves a finger.
  return (
    <BottomSheet
      title={
        <>
          {opensBill ? 'QR tambah pesanan ' : 'Tagihan '}
          <span className={data ? '' : 'invisible'}>{data?.kode ?? 'T-000'}</span>
        </>
      }
      subtitle={name && `Atas nama ${name}`}
      onClose={onClose}
      footer={
        <div className="grid auto-cols-fr grid-flow-col gap-3">
          <Button disabled={busy || !data?.picture} onClick={renew}>
            Ganti kode rahasia
          </Button>
          {error && !data ? (
            <Button kind="aksi" busy={isFetching && 'Mencoba…'} onClick={() => void refetch()}>
              Coba lagi
            </Button>
          ) : (
            <Button kind="aksi" disabled={!data?.picture} busy={busy && 'Sebentar…'} onClick={print}>
              Cetak QR
            </Button>
          )}
        </div>
      }
    >
      {/* In low windows the code stands beside what is said of it. */}
      <div className="flex flex-col items-center gap-3 text-center text-balance tegak:pendek:grid tegak:pendek:grid-cols-[auto_minmax(0,1fr)] tegak:pendek:gap-x-6 tegak:pendek:gap-y-2 tegak:pendek:text-left tegak:pendek:*:col-start-2">
        {kept && <p className="font-tebal">Bill tersimpan. Bayar nanti di kasir.</p>}
        {kept?.buyer && (
          <p className="w-full rounded-kartu bg-pilih-muda px-4 py-2 text-label">
            Kode pribadi {kept.buyer.hp}
            <b className="block text-layar tracking-[0.2em]">{kept.buyer.kode}</b>
          </p>
        )}
        {isMissing ? (
          <Notice tone={data ? 'putus' : 'bahaya'}>
            {data ? 'QR belum bisa dibuat. Tablet belum tersambung ke pusat.' : messageOf(error)}
          </Notice>
        ) : (
          <p>
            {opensBill
              ? 'Minta pembeli memindai QR ini dengan kamera HP. Pesanan dari HP masuk ke bill ini dan dibayar sekali di kasir.'
              : 'Hubungkan HP baru: minta pembeli memindai QR ini dengan kamera HP barunya. HP itu langsung masuk ke tagihan ini.'}
          </p>
        )}
        <QrPlace
          picture={data?.picture}
          alt={`QR tagihan ${data?.kode}`}
          className="size-64 tegak:pendek:col-start-1! tegak:pendek:row-span-4 tegak:pendek:row-start-1 tegak:pendek:size-48 tegak:pendek:self-start"
        >
          {!isMissing
            ? progress
            : kept
              ? 'Bill tetap tersimpan. QR bisa dibuat nanti lewat tombol QR di kartu Open Bill.'
              : 'QR belum ada'}
        </QrPlace>
        {(!data || data.rahasia) && (
          <p className={`text-label text-tinta-2 ${data ? '' : 'invisible'}`}>
            Kode rahasia
            <b className="block text-judul tracking-widest text-tinta">{data?.rahasia ?? '–'}</b>
            Ganti kode rahasia bila pembeli merasa kodenya diketahui orang lain.
          </p>
        )}
      </div>
    </BottomSheet>
  );
}
