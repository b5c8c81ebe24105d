import { formatRupiah } from '@/lib/money/money';
import { recordOf, textOf } from '@/lib/parse-object';

/** A payment that a guest has made for the bill from the phone, as the server lists it until somebody decides. */
export interface PembayaranTamu {
  id: string;
  /** To the store's own QRIS, as the guest says; or through a provider, who has confirmed the money. */
  jenis: 'statis' | 'otomatis';
  /** The orders that it pays. */
  nota: string[];
  tagihan_tamu_id: string | null;
  /** Under which staff know the bill. */
  tagihan_kode: string;
  nominal: number;
  /** What the provider has received. */
  nominal_penyedia: number | null;
  nama: string;
  hp: string;
  referensi: string;
}

/** What this tablet knows of such a payment beyond the server's list. */
export interface KeadaanBayarTamu {
  /** Something is being done with it. */
  sibuk?: boolean;
  /** Why it isn't settled. */
  alasan?: string;
  /** Its bill was paid or called off here; with the order of the bill that was paid by QRIS, if any. */
  selesai?: { lunasQris: string | null };
  /** What the bill comes to, where that isn't what the guest has paid. Nobody but a person tries again then. */
  tagihan?: number;
}

export const ALASAN_TOLAK_TAMU = ['Uang belum masuk', 'Nominal tidak sesuai'] as const;

/** Whether a person has to look: at an automatic payment only when something stands in its way. */
export function perluKasir({ jenis }: PembayaranTamu, state: KeadaanBayarTamu | undefined): boolean {
  if (state?.sibuk) return false;
  return jenis === 'statis' || Boolean(state?.alasan) || state?.selesai !== undefined;
}

/** Whether the guest means this order, or the bill that it belongs to. */
export function paysFor(
  { nota, tagihan_tamu_id }: PembayaranTamu,
  order: { id: string; tagihan_tamu_id: string | null },
): boolean {
  return nota.includes(order.id) || (Boolean(tagihan_tamu_id) && tagihan_tamu_id === order.tagihan_tamu_id);
}

/** What may be settled with it; nothing while guest and provider speak of different sums. */
export function guestPaymentAmount({
  jenis,
  nominal,
  nominal_penyedia: received,
}: PembayaranTamu): number | null {
  return jenis === 'otomatis' && received !== null && received !== nominal ? null : nominal;
}

export function guestPaymentTitle({ jenis, nama, nominal }: PembayaranTamu): string {
  return jenis === 'otomatis'
    ? `QRIS otomatis ${formatRupiah(nominal)} dari ${nama || 'tamu'}`
    : `${nama || 'Tamu'} sudah bayar QRIS ${formatRupiah(nominal)}`;
}

/** The payments in the server's answer. What has no id can't be decided. */
export function guestPaymentsOf(answer: unknown): PembayaranTamu[] {
  return (Array.isArray(answer) ? answer : []).map(recordOf).flatMap((row) => {
    const id = textOf(row.id);
    if (!id) return [];
    return {
      id,
      // The provider vouches for nothing that isn't named as its own.
      jenis: row.jenis === 'otomatis' ? 'otomatis' : 'statis',
      nota: Array.isArray(row.nota) ? row.nota.map(textOf).filter(Boolean) : [],
      tagihan_tamu_id: textOf(row.tagihan_tamu_id) || null,
      tagihan_kode: textOf(row.tagihan_kode),
      nominal: Number(row.nominal) || 0,
      nominal_penyedia: textOf(row.nominal_penyedia) ? Number(row.nominal_penyedia) : null,
      nama: textOf(row.nama).trim(),
      hp: textOf(row.hp).trim(),
      referensi: textOf(row.referensi),
    };
  });
}
