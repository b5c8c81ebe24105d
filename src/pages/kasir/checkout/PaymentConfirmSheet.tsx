import { Camera, CircleCheck } from 'lucide-react';
import { useCallback } from 'react';
import { Amount } from '@/components/ui/Amount';
import { BottomSheet } from '@/components/ui/BottomSheet';
import { Button } from '@/components/ui/Button';
import { Notice } from '@/components/ui/Notice';
import { WithAmounts } from '@/components/ui/WithAmounts';
import { useAct } from '@/components/use-act';
import { usePhotoCamera } from '@/components/use-photo-camera';
import { formatRupiah } from '@/lib/money/money';
import { shrinkProofPhoto } from '@/services/payment/payment-proof';
import { useAppStore } from '@/stores/app.store';
import { useKeptStep } from '@/stores/payment-steps';
import { QrisView } from './QrisView';
import { useMoneyToGiveBack } from './use-money-to-give-back';
import { MoneyRow } from '@/pages/kasir/Money';
import type { PaymentKind } from '@/lib/money/payment-methods';

const METHOD_LABELS = {
  qris: 'QRIS',
  edc: 'Kartu (EDC)',
  transfer: 'Transfer Bank',
  credit: 'Bon (Piutang)',
} as const satisfies Record<Exclude<PaymentKind, 'cash' | 'saldo'>, string>;

interface PaymentProps {
  method: keyof typeof METHOD_LABELS;
  /** What the guest pays now, the tip included. */
  amount: number;
  tip?: number;
  /** The whole bill, of which this is one part. */
  bill?: number;
  /** The guest has paid it by QRIS before, or says so. */
  isFromPhone?: boolean;
}

/** What the guest needs to pay without cash, and the photo that proves it. */
export function PaymentConfirmSheet({
  method,
  amount,
  tip = 0,
  bill,
  isFromPhone = false,
  partner,
  isAside = false,
  isSaving,
  error,
  onCancel,
  onConfirm,
}: PaymentProps & {
  /** Another question is asked first; the photo waits for its answer. */
  isAside?: boolean;
  /** The delivery partner in whose app the guest has paid. */
  partner?: string | null;
  isSaving: boolean;
  /** Why the payment wasn't taken just now. */
  error?: string;
  onCancel: () => void;
  onConfirm: (proof: Blob | null, hasCome: boolean) => void;
}) {
  const needsProof = method !== 'credit';
  const [proof, setProof] = useKeptStep<Blob | null>('proof', null);
  // The guest may have paid it already when a sync brings another price or tax.
  const [asked] = useKeptStep('asked', needsProof ? amount : 0);
  const { takePhoto, camera } = usePhotoCamera(amount);
  const { act, busy: isProcessing } = useAct();
  const [hasCome, setHasCome] = useKeptStep('come by phone', isFromPhone);
  const isTakenHere = !hasCome && !partner;
  const { close, question } = useMoneyToGiveBack(proof && isTakenHere ? asked : 0, isSaving, asked - amount);
  const attachPhoto = () =>
    act(async () => {
      const photo = await takePhoto();
      if (photo) setProof(await shrinkProofPhoto(photo));
    });
  if (isAside) return question;
  return (
    <BottomSheet
      isForm
      title="Konfirmasi Pembayaran"
      busy={isSaving}
      onClose={() => close(onCancel)}
      footer={
        <div className="flex flex-col gap-3">
          {error && (
            <Notice tone="bahaya">
              <WithAmounts>{error}</WithAmounts>
            </Notice>
          )}
          {/* A refusal names the difference itself, and what has come too much by phone isn't settled here. */}
          {needsProof && !isSaving && !error && (isTakenHere ? amount !== asked : amount > asked) && (
            <Notice tone="awas">
              Total berubah dari {formatRupiah(asked)} menjadi {formatRupiah(amount)}. Bila tamu sudah
              membayar {formatRupiah(asked)}, tagih atau kembalikan dulu selisihnya.
            </Notice>
          )}
          <div className="flex items-end gap-3">
            <Button className="tegak:min-h-18" disabled={isSaving} onClick={() => close(onCancel)}>
              Batal
            </Button>
            <div className="flex flex-1 flex-col gap-3 tegak:flex-row tegak:*:last:flex-1">
              {needsProof && (
                <Button
                  kind={proof ? 'garis' : 'aksi'}
                  className="tegak:min-h-18"
                  icon={<Camera className="size-5.5 shrink-0" aria-hidden />}
                  busy={isProcessing && 'Memproses foto...'}
                  disabled={isSaving}
                  onClick={attachPhoto}
                >
                  {proof ? 'Ganti foto' : 'Ambil Foto Bukti Pembayaran (wajib)'}
                </Button>
              )}
              {/* Without its photo a payment can't be stored: the camera is the step that is possible. */}
              {(!needsProof || proof) && (
                <Button
                  kind="aksi"
                  size="utama"
                  busy={isSaving && 'Menyimpan...'}
                  disabled={isProcessing}
                  onClick={() => onConfirm(proof, !isTakenHere)}
                >
                  {method === 'credit' ? 'Simpan Order sebagai Bon' : 'LUNAS — Simpan Order'}
                </Button>
              )}
            </div>
          </div>
        </div>
      }
    >
      <div className="grid items-start gap-x-6 gap-y-4 tegak:grid-cols-[296px_minmax(0,1fr)] tegak:grid-rows-[auto_1fr]">
        <Summary method={method} amount={amount} tip={tip} bill={bill} />
        <div className="tegak:col-start-1 tegak:row-span-2 tegak:row-start-1">
          {/* The money is in that app: nobody is to scan or transfer it once more. */}
          {partner && needsProof ? (
            <p className={HELP_BOX}>
              Dibayar pelanggan lewat aplikasi {partner}. Foto layar pesanan di aplikasi itu atau struk
              kurirnya sebagai bukti.
            </p>
          ) : (
            <MethodHelp
              method={method}
              amount={amount}
              tip={tip}
              hasCome={hasCome}
              onTakenHere={() => setHasCome(false)}
            />
          )}
        </div>
        {proof && <ProofPicture proof={proof} />}
      </div>
      {camera}
      {question}
    </BottomSheet>
  );
}

function Summary({ method, amount, tip = 0, bill }: PaymentProps) {
  return (
    <dl className="flex flex-col gap-1 text-label">
      <div className="flex justify-between gap-3">
        <dt className="text-tinta-2">Metode</dt>
        <dd className="font-tegas">{METHOD_LABELS[method]}</dd>
      </div>
      {tip > 0 && (
        <>
          <MoneyRow label="Tagihan" value={amount - tip} />
          <MoneyRow label="Tip pelayan" value={tip} plus />
        </>
      )}
      <div className="mt-1 flex flex-wrap items-baseline justify-between gap-x-3 border-t border-dashed border-garis-kuat pt-2">
        <dt className="text-judul font-tebal">{tip > 0 ? 'TOTAL DIBAYAR' : 'TOTAL'}</dt>
        <dd className="ml-auto">
          <Amount value={amount} size="uang" />
        </dd>
        {bill !== undefined && (
          <dd className="w-full text-right text-tinta-2">dari tagihan {formatRupiah(bill)}</dd>
        )}
      </div>
    </dl>
  );
}

const HELP_BOX = 'flex flex-col gap-1 rounded-tombol bg-baki p-4 text-center text-balance';

function MethodHelp({
  method,
  amount,
  tip = 0,
  hasCome,
  onTakenHere,
}: PaymentProps & { hasCome: boolean; onTakenHere: () => void }) {
  const outlet = useAppStore((state) => state.outlet);
  if (!outlet) return null;
  if (method === 'qris' && hasCome) {
    return (
      <div className={HELP_BOX}>
        <p className="font-tebal">Dibayar dari HP tamu, jangan minta scan lagi</p>
        <p className="text-label text-tinta-2">
          Foto mutasinya di aplikasi bank atau merchant sebagai bukti.
        </p>
        <Button size="sedang" className="mt-2" onClick={onTakenHere}>
          Tampilkan QRIS
        </Button>
      </div>
    );
  }
  if (method === 'qris') return <QrisView outlet={outlet} amount={amount} />;
  if (method === 'edc') {
    return (
      <div className={HELP_BOX}>
        <p className="font-tebal">Minta pelanggan gesek/tap kartu</p>
        <p>Jumlah: {formatRupiah(amount)}</p>
        <p className="text-label text-tinta-2">Tunggu approval EDC sebelum menekan Lunas</p>
      </div>
    );
  }
  if (method === 'credit') {
    return (
      <div className={HELP_BOX}>
        <p className="font-tebal">Order dicatat sebagai bon</p>
        <p className="text-label text-tinta-2">
          Penjualan tetap tercatat, tapi uang <b>belum</b> masuk laci. Piutang {formatRupiah(amount - tip)}{' '}
          akan muncul di halaman Piutang & Hutang.
        </p>
      </div>
    );
  }
  if (!outlet.transfer_bank_name && !outlet.transfer_account_number) {
    return (
      <Notice tone="awas">
        <p className="font-tebal">Info rekening belum diisi</p>
        <p>Isi di Pengaturan Outlet → Transfer</p>
      </Notice>
    );
  }
  return (
    <div className={HELP_BOX}>
      <p className="text-label text-tinta-2">Rekening Tujuan</p>
      <p>{outlet.transfer_bank_name}</p>
      <p className="text-layar font-tebal wrap-anywhere">{outlet.transfer_account_number}</p>
      {outlet.transfer_account_name && <p>a.n. {outlet.transfer_account_name}</p>}
      <p className="text-label text-tinta-2">
        Transfer tepat sejumlah {formatRupiah(amount)}. Konfirmasi setelah transfer berhasil.
      </p>
    </div>
  );
}

function ProofPicture({ proof }: { proof: Blob }) {
  const show = useCallback(
    (image: HTMLImageElement) => {
      image.src = URL.createObjectURL(proof);
      return () => URL.revokeObjectURL(image.src);
    },
    [proof],
  );
  return (
    <figure className="flex flex-col gap-2">
      <figcaption className="flex items-center gap-2 font-tebal text-baik">
        <CircleCheck className="size-5.5" aria-hidden /> Foto bukti terlampir
      </figcaption>
      <img ref={show} alt="Foto bukti" className="max-h-60 w-full rounded-tombol bg-baki object-contain" />
    </figure>
  );
}
