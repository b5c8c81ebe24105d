import type { PembayaranTamu } from './guest-payment';

const PREFIX = 'bayar-tamu:';

/** What a bill that was settled with a guest's payment keeps in place of a photo. */
export function guestPaymentProof({
  id,
  jenis,
  referensi,
}: Pick<PembayaranTamu, 'id' | 'jenis' | 'referensi'>): string {
  return `${PREFIX}${jenis}:${referensi || id}`;
}

/** What a proof says that is no photo, but names the payment which a guest made from the phone. */
export function guestPaymentProofText(proof: string | null): string | null {
  if (!proof?.startsWith(PREFIX)) return null;
  const [kind, ...reference] = proof.slice(PREFIX.length).split(':');
  const way = kind === 'otomatis' ? 'QRIS otomatis, dipastikan penyedia' : 'QRIS toko, diperiksa kasir';
  return `Dibayar tamu dari HP (${way}). Rujukan ${reference.join(':')}.`;
}
