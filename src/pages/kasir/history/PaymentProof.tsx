import { useQuery } from '@tanstack/react-query';
import { Camera } from 'lucide-react';
import { guestPaymentProofText } from '@/lib/order/guest-payment-proof';
import { readPaymentProof } from '@/lib/stored-picture';

export function PaymentProof({ proof }: { proof: string }) {
  const told = guestPaymentProofText(proof);
  return (
    <section>
      <h3 className="mb-2 text-label font-tebal text-tinta-2">Bukti Pembayaran</h3>
      {told ? <p className="text-label">{told}</p> : <ProofPhoto path={proof} />}
    </section>
  );
}

function ProofPhoto({ path }: { path: string }) {
  const { data: photo, isPending } = useQuery({
    queryKey: ['proof-photo', path],
    queryFn: () => readPaymentProof(path),
  });
  const frame = 'w-full rounded-tombol bg-baki';
  if (photo)
    return <img src={photo} alt="Bukti pembayaran" className={`${frame} max-h-120 object-contain`} />;
  if (isPending) return <div className={`${frame} h-48`} aria-busy />;
  return (
    <div className={`${frame} p-6 text-center text-label text-tinta-2`}>
      <Camera className="mx-auto mb-1 size-8" aria-hidden />
      <p className="font-tebal">Foto tidak tersedia</p>
      <p className="text-kecil">File mungkin telah dihapus dari perangkat</p>
    </div>
  );
}
