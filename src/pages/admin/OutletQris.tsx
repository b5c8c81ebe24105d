import { ImagePlus } from 'lucide-react';
import { Button } from '@/components/ui/Button';
import { Notice } from '@/components/ui/Notice';
import { SegmentedChoice } from '@/components/ui/SegmentedChoice';
import { TextField } from '@/components/ui/TextField';
import { qrisAmountWarning } from '@/lib/money/qris';
import type { OutletQris as FoundQris } from '@/services/payment/qris-code.queries';
import type { PaymentsProps } from './OutletPayments';

const MODES = [
  { id: 'static', label: 'Tamu mengetik nominal' },
  { id: 'dynamic', label: 'Nominal otomatis' },
] as const;
const MODE_HELP = {
  static: 'Layar bayar menampilkan QRIS penerbit apa adanya dan tamu mengetik nominalnya.',
  dynamic:
    'Layar bayar membuat QRIS berisi nominal tagihan dari QRIS penerbit di atas. Tamu tinggal membayar tanpa mengetik nominal. Pembayaran tetap dicek kasir di aplikasi merchant.',
};

/** The merchant's QRIS picture, what was read in it, and how guests give the amount. */
export function OutletQris({ form, outlet, qris, lockedBy, change }: PaymentsProps) {
  const reading = qris.found?.reading;
  const warning =
    form.qrisMode === 'dynamic'
      ? !reading?.ok && !qris.isBusy
        ? 'Nominal otomatis belum bisa disimpan sampai gambar QRIS penerbit terbaca.'
        : null
      : reading?.ok
        ? qrisAmountWarning(reading)
        : null;
  return (
    <fieldset className="border-t border-garis pt-4">
      <legend className="float-left mb-2 w-full font-tebal">Konfigurasi QRIS:</legend>
      <div className="clear-both grid items-start gap-x-6 gap-y-4 tegak:grid-cols-2">
        <div className="flex flex-col gap-3">
          <p className="text-label text-tinta-2">Gambar QRIS dari penerbit</p>
          <Button
            className="self-start"
            size="sedang"
            icon={<ImagePlus className="size-5.5" aria-hidden />}
            busy={qris.isBusy && 'Membaca QRIS…'}
            disabled={Boolean(lockedBy)}
            onClick={qris.upload}
          >
            {qris.found ? 'Ganti gambar' : 'Pilih gambar'}
          </Button>
          {qris.uploadFailed && <Notice tone="bahaya">Gambar QRIS gagal disimpan. Coba unggah lagi.</Notice>}
          {qris.found && <Reading found={qris.found} hasShared={Boolean(outlet.qris_image_url)} />}
          <p className="text-kecil text-tinta-2">
            Foto kartu QRIS yang dicetak bank atau penerbit, atau tangkapan layar QRIS dari aplikasi merchant.
            Unggahan di sini hanya untuk tablet ini. Unggah di dasbor supaya semua tablet outlet
            mendapatkannya.
          </p>
        </div>
        <div className="flex flex-col gap-3">
          <p className="text-label text-tinta-2">Nominal di aplikasi pembayar</p>
          <SegmentedChoice
            label="Nominal di aplikasi pembayar"
            options={MODES}
            value={form.qrisMode}
            disabled={Boolean(lockedBy)}
            onChange={(qrisMode) => change({ qrisMode })}
          />
          <p className="text-kecil text-tinta-2">{MODE_HELP[form.qrisMode]}</p>
          {warning && <Notice tone="awas">{warning}</Notice>}
          {!reading?.ok && (
            <TextField
              lockedBy={lockedBy}
              label="Nama Merchant"
              example="Kedai Serambi"
              value={form.merchantName}
              onChange={(merchantName) => change({ merchantName })}
            />
          )}
        </div>
      </div>
    </fieldset>
  );
}

function Reading({ found: { reading, asal }, hasShared }: { found: FoundQris; hasShared: boolean }) {
  if (!reading.ok) return <Notice tone="awas">{reading.alasan}</Notice>;
  const source =
    asal === 'dasbor'
      ? 'Dari gambar dasbor yang dipakai semua tablet outlet ini.'
      : hasShared
        ? 'Dari gambar yang diunggah di tablet ini. Tablet lain tetap memakai gambar dari dasbor.'
        : 'Dari gambar yang diunggah di tablet ini. Unggah di dasbor supaya semua tablet outlet memakainya.';
  return (
    <Notice tone="baik">
      <p className="font-tebal">
        QRIS terbaca: {reading.nama}, {reading.kota}
      </p>
      <p>NMID {reading.nmid}</p>
      <p className="wrap-anywhere">Penerbit {reading.penerbit.join(', ')}</p>
      <p className="pt-1 text-kecil font-biasa">{source}</p>
    </Notice>
  );
}
