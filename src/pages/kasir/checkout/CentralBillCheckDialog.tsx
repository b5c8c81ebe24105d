import { useState } from 'react';
import { Amount } from '@/components/ui/Amount';
import { Button } from '@/components/ui/Button';
import { ModalDialog } from '@/components/ui/ModalDialog';
import { ResultLine } from '@/components/ui/ResultLine';
import { TextField } from '@/components/ui/TextField';
import { formatRupiah } from '@/lib/money/money';
import { formatQtyUnit } from '@/lib/money/quantity';
import type { BillNews, ServerBill } from '@/lib/order/server-bill';
import { formatClock, parseStoredTime } from '@/lib/time';

const SHORTEST_REASON = 3;
/** This question comes by itself, whatever is open, and its answers are whole sentences. */
const OVER_ALL = { aboveSheets: true, stacked: true };

/** The bill isn't any more what the cashier sees, or its guest is about to pay elsewhere. */
export function CentralBillCheckDialog({
  news,
  isPaying,
  isClosedHere,
  isReloading,
  error,
  onAccept,
  onReload,
  onCheckAgain,
  onBack,
  onCloseBill,
}: {
  news: BillNews;
  /** The payment waits for the answer. */
  isPaying: boolean;
  /** No money can be taken any more. */
  isClosedHere?: boolean;
  isReloading: boolean;
  error: string | null;
  /** Money is taken all the same. */
  onAccept: (reason: string | null) => void;
  onReload: () => void;
  onCheckAgain: () => void;
  onBack: () => void;
  onCloseBill: () => void;
}) {
  const [reason, setReason] = useState<string | null>(null);
  switch (news.jenis) {
    case 'final': {
      const isPaid = news.isi.status === 'paid';
      const title = isPaid ? 'Bill ini sudah dibayar' : 'Bill ini sudah dibatalkan di pusat';
      const told = isPaid ? paidText(news.isi) : 'Bill ini sudah tidak berlaku di pusat. Jangan terima uang.';
      if (reason === null) {
        return (
          <ModalDialog
            {...OVER_ALL}
            title={title}
            message={told}
            footer={
              <>
                <Button kind="aksi" onClick={onCloseBill}>
                  Tutup bill
                </Button>
                {!isClosedHere && <Button onClick={() => setReason('')}>Tetap terima uang</Button>}
              </>
            }
          />
        );
      }
      return (
        <ModalDialog
          aboveSheets
          title={title}
          message={told}
          onClose={() => setReason(null)}
          footer={
            <Button
              kind="hapus"
              disabled={reason.trim().length < SHORTEST_REASON}
              onClick={() => onAccept(reason.trim())}
            >
              {isPaying ? 'Terima uang' : 'Simpan alasan'}
            </Button>
          }
        >
          <TextField
            label="Alasan menerima uang lagi (wajib)"
            placeholder="Misalnya tamu membayar bill yang berbeda"
            maxLength={160}
            autoFocus
            value={reason}
            onChange={setReason}
          />
          <p className="text-label text-tinta-2">
            Pelunasan ini akan ditahan pusat dan tampil di Cek Data Tablet untuk diperiksa owner.
          </p>
        </ModalDialog>
      );
    }
    case 'menunggu_hp':
      return (
        <ModalDialog
          {...OVER_ALL}
          title="Tamu sedang membayar dari HP"
          message="Tamu sedang membayar QRIS dari HP. Tunggu sampai selesai, jangan terima uang dulu."
          footer={
            <>
              <Button kind="aksi" onClick={isPaying ? onCheckAgain : onBack}>
                {isPaying ? 'Periksa lagi' : 'Mengerti'}
              </Button>
              <Button onClick={() => onAccept(null)}>Tetap bayar di kasir</Button>
            </>
          }
        />
      );
    case 'berubah':
      return (
        <ModalDialog
          {...OVER_ALL}
          title={news.baru.length > 0 ? 'Ada barang baru di bill ini' : 'Isi bill ini berkurang'}
          closeLabel="Kembali"
          busy={isReloading}
          onClose={onBack}
          footer={
            <>
              <Button kind="aksi" busy={isReloading && 'Memuat ulang bill...'} onClick={onReload}>
                Muat ulang bill
              </Button>
              {news.batal.length === 0 && (
                <Button disabled={isReloading} onClick={() => onAccept(null)}>
                  Bayar tanpa barang ini
                </Button>
              )}
            </>
          }
        >
          <Changes {...news} />
          <ResultLine error={error} />
        </ModalDialog>
      );
  }
}

function Changes({ isi, baru, batal }: Extract<BillNews, { jenis: 'berubah' }>) {
  return (
    <>
      {baru.length > 0 && (
        <div>
          <p className="text-tinta-2">Ditambahkan dari tablet lain, HP tamu atau Kasir web:</p>
          <ul>
            {baru.map(({ id, nama, jumlah, subtotal }) => (
              <li key={id} className="flex justify-between gap-3 py-1">
                <span className="font-tegas">
                  {nama} x{formatQtyUnit(jumlah)}
                </span>
                <Amount value={subtotal} size="baris" />
              </li>
            ))}
          </ul>
        </div>
      )}
      {batal.length > 0 && (
        <p>
          {batal.map(({ nama }) => nama).join(', ')} sudah dibayar, dipindah atau dibatalkan di tempat lain.
        </p>
      )}
      <p>
        Total bill di pusat <b className="font-tebal">{formatRupiah(isi.total)}</b>.
      </p>
    </>
  );
}

function paidText({ pembayar, total }: ServerBill): string {
  if (pembayar?.jenis === 'perangkat_ini') {
    return `Bill ini sudah tercatat lunas dari tablet ini${timeOf(pembayar)}, ${formatRupiah(total)}. Jangan terima uang lagi.`;
  }
  return `Sudah dibayar${payerDescription(pembayar)}, ${formatRupiah(total)}. Jangan terima uang lagi.`;
}

/** Where, by whom and when, as far as the server says. */
function payerDescription(payer: ServerBill['pembayar']): string {
  if (!payer) return '';
  const places: Record<string, string> = {
    kasir_web: ' di Kasir web',
    qris_otomatis: ' lewat QRIS dari HP tamu',
    perangkat: ` di ${payer.nama || 'tablet lain'}`,
    pusat: ' di pusat',
  };
  return `${places[payer.jenis] ?? ''}${timeOf(payer)}`;
}

function timeOf({ pada }: NonNullable<ServerBill['pembayar']>): string {
  if (!pada || Number.isNaN(parseStoredTime(pada).getTime())) return '';
  return ` pukul ${formatClock(pada)}`;
}
