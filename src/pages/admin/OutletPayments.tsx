import { useMutation } from '@tanstack/react-query';
import { ImagePlus } from 'lucide-react';
import { Button } from '@/components/ui/Button';
import { ChoiceRow } from '@/components/ui/ChoiceRow';
import { Panel } from '@/components/ui/Panel';
import { StateTag } from '@/components/ui/StateTag';
import { TextField } from '@/components/ui/TextField';
import { uploadQrisImage } from '@/services/settings/qris-picture.service';
import { useAppStore } from '@/stores/app.store';
import { PAYMENT_METHODS, type Outlet, type OutletForm } from './outlet-form';

interface PaymentsProps {
  form: OutletForm;
  outlet: Outlet;
  /** Who sets these values, when it isn't this tablet. */
  lockedBy?: string;
  change: (changes: Partial<OutletForm>) => void;
}

/** How guests may pay here, and what they need for it. */
export function OutletPayments({ form, outlet, lockedBy, change }: PaymentsProps) {
  return (
    <Panel title="Metode Pembayaran">
      <div className="flex flex-col gap-4">
        <div className="grid gap-2 tegak:grid-cols-2 lebar:grid-cols-3">
          {PAYMENT_METHODS.map(({ key, label }) => (
            <ChoiceRow
              key={key}
              kind="checkbox"
              checked={form[key]}
              disabled={Boolean(lockedBy)}
              onSelect={() => change({ [key]: !form[key] })}
            >
              {label}
            </ChoiceRow>
          ))}
        </div>
        {form.payment_qris && <Qris form={form} outlet={outlet} lockedBy={lockedBy} change={change} />}
        {form.payment_transfer && (
          <fieldset className="border-t border-garis pt-4">
            <legend className="float-left mb-2 w-full font-tebal">Info Rekening Transfer:</legend>
            <div className="clear-both grid gap-4 tegak:grid-cols-3">
              <TextField
                lockedBy={lockedBy}
                label="Nama bank"
                placeholder="mis. BCA, Mandiri"
                value={form.bankName}
                onChange={(bankName) => change({ bankName })}
              />
              <TextField
                lockedBy={lockedBy}
                label="Nomor rekening"
                inputMode="numeric"
                value={form.accountNumber}
                onChange={(accountNumber) => change({ accountNumber })}
              />
              <TextField
                lockedBy={lockedBy}
                label="Nama pemilik rekening"
                value={form.accountName}
                onChange={(accountName) => change({ accountName })}
              />
            </div>
          </fieldset>
        )}
      </div>
    </Panel>
  );
}

function Qris({ form, outlet, lockedBy, change }: PaymentsProps) {
  const upload = useMutation({
    mutationFn: async () => {
      if (await uploadQrisImage(outlet.id)) await useAppStore.getState().hydrateFromDb();
    },
  });
  // TODO(payment): read the QRIS in the picture, tell what it holds, and offer amounts that fill themselves in
  const source = outlet.qris_image_path
    ? 'Tersimpan di tablet ini'
    : outlet.qris_image_url
      ? 'Dari gambar dasbor'
      : null;
  return (
    <fieldset className="border-t border-garis pt-4">
      <legend className="float-left mb-2 w-full font-tebal">Konfigurasi QRIS:</legend>
      <div className="clear-both grid items-start gap-4 tegak:grid-cols-2">
        <div>
          <p className="mb-1 text-label text-tinta-2">Gambar QRIS dari penerbit</p>
          <div className="flex flex-wrap items-center gap-3">
            <Button
              size="sedang"
              icon={<ImagePlus className="size-5.5" aria-hidden />}
              busy={upload.isPending && 'Menyimpan…'}
              disabled={Boolean(lockedBy)}
              onClick={() => upload.mutate()}
            >
              {source ? 'Ganti gambar' : 'Pilih gambar'}
            </Button>
            {source && <StateTag state="baik">{source}</StateTag>}
          </div>
          {upload.isError && (
            <p role="alert" className="mt-1 text-kecil text-bahaya">
              Gambar QRIS gagal disimpan. Coba unggah lagi.
            </p>
          )}
          <p className="mt-1 text-kecil text-tinta-2">
            Foto kartu QRIS yang dicetak bank atau penerbit, atau tangkapan layar QRIS dari aplikasi merchant.
            Unggahan di sini hanya untuk tablet ini. Unggah di dasbor supaya semua tablet outlet
            mendapatkannya.
          </p>
        </div>
        <TextField
          lockedBy={lockedBy}
          label="Nama Merchant"
          placeholder="mis. Kedai Serambi"
          value={form.merchantName}
          onChange={(merchantName) => change({ merchantName })}
        />
      </div>
    </fieldset>
  );
}
