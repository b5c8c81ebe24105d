import { useQuery } from '@tanstack/react-query';
import { Camera, CircleCheck } from 'lucide-react';
import { useState } from 'react';
import { Amount } from '@/components/ui/Amount';
import { BottomSheet } from '@/components/ui/BottomSheet';
import { Button } from '@/components/ui/Button';
import { showToast } from '@/components/ui/Toast';
import { messageOf } from '@/lib/message-of';
import { formatRupiah } from '@/lib/money';
import { readStoredPicture, takeProofPhoto } from '@/services/payment/payment-proof';
import { useAppStore } from '@/stores/app.store';
import { CHECKOUT_METHODS } from './payment-methods';
import type { PaymentKind } from './use-checkout';

/** What the guest needs to pay without cash, and the photo that proves it. */
export function PaymentConfirmSheet({
  method,
  amount,
  isSaving,
  onCancel,
  onConfirm,
}: {
  method: Exclude<PaymentKind, 'cash'>;
  amount: number;
  isSaving: boolean;
  onCancel: () => void;
  onConfirm: (proof: Blob | null) => void;
}) {
  const [proof, setProof] = useState<Blob | null>(null);
  const [isProcessing, setProcessing] = useState(false);
  const needsProof = method !== 'credit';
  const takePhoto = async () => {
    setProcessing(true);
    try {
      setProof((await takeProofPhoto()) ?? proof);
    } catch (error) {
      showToast(messageOf(error), { failed: true });
    } finally {
      setProcessing(false);
    }
  };
  return (
    <BottomSheet
      judul="Konfirmasi Pembayaran"
      anakJudul={CHECKOUT_METHODS.find(({ kind }) => kind === method)?.label}
      kiri={{ label: 'Batal', onTekan: onCancel }}
      onTutup={isSaving ? () => {} : onCancel}
      kaki={
        <Button
          kind="aksi"
          size="utama"
          className="w-full"
          busy={isSaving && 'Menyimpan...'}
          disabled={isProcessing || (needsProof && !proof)}
          onClick={() => onConfirm(proof)}
        >
          {needsProof && !proof
            ? 'Lampirkan Foto Bukti Dulu'
            : method === 'credit'
              ? 'Simpan Order sebagai Bon'
              : 'LUNAS — Simpan Order'}
        </Button>
      }
    >
      <div className="flex flex-col gap-4">
        <div className="flex items-baseline justify-between">
          <span className="text-judul font-tebal">TOTAL</span>
          <Amount value={amount} size="uang" />
        </div>
        <MethodHelp method={method} amount={amount} />
        {needsProof && (
          <>
            {proof && <ProofPicture proof={proof} />}
            <Button
              icon={<Camera className="size-5.5" />}
              busy={isProcessing && 'Memproses foto...'}
              onClick={() => void takePhoto()}
            >
              {proof ? 'Ganti foto' : 'Ambil Foto Bukti Pembayaran (wajib)'}
            </Button>
          </>
        )}
      </div>
    </BottomSheet>
  );
}

function MethodHelp({ method, amount }: { method: Exclude<PaymentKind, 'cash'>; amount: number }) {
  const outlet = useAppStore((state) => state.outlet);
  const box = 'rounded-tombol bg-baki p-4 text-center';
  if (method === 'qris') return <QrisPicture path={outlet?.qris_image_path ?? null} amount={amount} />;
  if (method === 'edc') {
    return (
      <div className={box}>
        <p className="font-tebal">Minta pelanggan gesek/tap kartu</p>
        <p>Jumlah: {formatRupiah(amount)}</p>
        <p className="text-label text-tinta-2">Tunggu approval EDC sebelum menekan Lunas</p>
      </div>
    );
  }
  if (method === 'credit') {
    return (
      <div className={box}>
        <p className="font-tebal">Order dicatat sebagai bon</p>
        <p className="text-label text-tinta-2">
          Penjualan tetap tercatat, tapi uang <b>belum</b> masuk laci. Piutang {formatRupiah(amount)} akan
          muncul di halaman Piutang & Hutang.
        </p>
      </div>
    );
  }
  const isKnown = outlet?.transfer_bank_name || outlet?.transfer_account_number;
  return (
    <div className={box}>
      <p className="text-label text-tinta-2">Rekening Tujuan</p>
      {isKnown ? (
        <>
          <p>{outlet.transfer_bank_name}</p>
          <p className="text-layar font-tebal">{outlet.transfer_account_number}</p>
          {outlet.transfer_account_name && <p>a.n. {outlet.transfer_account_name}</p>}
          <p className="text-label text-tinta-2">
            Transfer tepat sejumlah {formatRupiah(amount)}. Konfirmasi setelah transfer berhasil.
          </p>
        </>
      ) : (
        <p>Info rekening belum diisi. Isi di Pengaturan Outlet → Transfer</p>
      )}
    </div>
  );
}

// TODO(payment): read the picture's payload and show a code that carries the amount
function QrisPicture({ path, amount }: { path: string | null; amount: number }) {
  const { data: picture, isPending } = useQuery({
    queryKey: ['gambar-qris', path],
    queryFn: () => readStoredPicture(path),
  });
  if (isPending) return <div className="mx-auto size-70 rounded-tombol bg-baki" />;
  if (!picture) {
    return (
      <div className="rounded-tombol bg-awas-muda p-4 text-center text-awas">
        <p className="font-tebal">Gambar QRIS belum diunggah</p>
        <p className="text-label">Unggah QRIS dari penerbit di Pengaturan Outlet → QRIS</p>
      </div>
    );
  }
  return (
    <div className="text-center">
      <StoredImage blob={picture} alt="QRIS outlet" className="mx-auto w-70 rounded-tombol" />
      <p className="pt-2 text-label text-tinta-2">
        Minta pelanggan scan QRIS di atas dan mengetik {formatRupiah(amount)}.
      </p>
    </div>
  );
}

function ProofPicture({ proof }: { proof: Blob }) {
  return (
    <div className="flex items-center gap-3 text-baik">
      <StoredImage blob={proof} alt="Foto bukti" className="size-18 rounded-tombol object-cover" />
      <CircleCheck className="size-5.5" aria-hidden />
      <span className="font-tebal">Foto bukti terlampir</span>
    </div>
  );
}

function StoredImage({ blob, alt, className }: { blob: Blob; alt: string; className: string }) {
  const show = (image: HTMLImageElement) => {
    image.src = URL.createObjectURL(blob);
    return () => URL.revokeObjectURL(image.src);
  };
  return <img ref={show} alt={alt} className={className} />;
}
