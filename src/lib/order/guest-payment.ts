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
  /** When the server's list was last seen without it, by the server's clock. */
  unheardUntil?: string;
}

export interface SettledBill {
  /** The order of the bill that was paid by QRIS, if any. */
  lunasQris: string | null;
  /** The sale that the guest still owes, though the money has come, and what of that is to be entered for it. */
  bon?: { number: string; amount: number };
}

/** What this tablet knows of such a payment beyond the server's list. */
export interface KeadaanBayarTamu {
  /** Something is being done with it. */
  sibuk?: boolean;
  /** Why it isn't settled. */
  alasan?: string;
  /** Its bill was paid or called off here. */
  selesai?: SettledBill;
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

/** What has come, or what the guest says to have sent. */
export function guestMoneyOf(payment: PembayaranTamu): number {
  return guestPaymentAmount(payment) ?? payment.nominal_penyedia ?? payment.nominal;
}

export function guestPaymentTitle({ jenis, nama, nominal }: PembayaranTamu): string {
  return jenis === 'otomatis'
    ? `QRIS otomatis ${formatRupiah(nominal)} dari ${nama || 'tamu'}`
    : `${nama || 'Tamu'} sudah bayar QRIS ${formatRupiah(nominal)}`;
}

/** How the cashier goes on with what guests have paid: by its own card, or at the checkout. */
export type GuestMoneyWay = 'kartu' | 'qris' | 'campuran';

const ADVICE: Readonly<Record<GuestMoneyWay, string>> = {
  kartu: 'Jangan tagih lagi; selesaikan dari kartu pembayaran tamu.',
  qris: 'Jangan tagih lagi; catat sebagai QRIS.',
  campuran: 'Tagih sisanya saja.',
};
const ADVICE_UNTIL_SEEN: typeof ADVICE = {
  ...ADVICE,
  qris: 'Periksa mutasinya, lalu bayar dengan QRIS.',
  campuran: 'Periksa mutasinya, lalu tagih sisanya saja.',
};

/** What has come for a bill, what is left of it or goes back, and the way on, where there is one. */
export function guestMoneyText(
  payments: readonly PembayaranTamu[],
  {
    left,
    back,
    wayOn,
    counted,
  }: {
    /** Null where only people know. */
    left: number | null;
    back: number;
    wayOn: GuestMoneyWay | null;
    counted: { number: string; amount: number } | null;
  },
): string {
  const { hasCome, told } = whatHasCome(payments);
  const isUnsure = left === null;
  return [
    left ? `${told}, sisanya ${formatRupiah(left)}.` : `${told}.`,
    back > 0 && `${formatRupiah(back)} kembali ke tamu.`,
    counted &&
      `${formatRupiah(counted.amount)} sudah dicatat di nota ${counted.number}. Tanyakan apakah itu uang yang sama.`,
    !isUnsure && wayOn && (hasCome ? ADVICE : ADVICE_UNTIL_SEEN)[wayOn],
    isUnsure &&
      wayOn === 'qris' &&
      `Kalau bukan, ${hasCome ? '' : 'periksa mutasinya, lalu '}catat sebagai QRIS.`,
  ]
    .filter(Boolean)
    .join(' ');
}

/** For one of the orders another tablet's payment counts, perhaps with this money. */
export function disputedGuestMoneyText(payments: readonly PembayaranTamu[], order: string): string {
  return `${whatHasCome(payments).told}. Pembayaran nota ${order} ditolak pusat. Tanyakan di tablet lain berapa uang tamu yang sudah dipakai.`;
}

function whatHasCome(payments: readonly PembayaranTamu[]): { hasCome: boolean; told: string } {
  const hasCome = payments.every(({ jenis }) => jenis === 'otomatis');
  const names = new Set(payments.map(({ nama }) => nama || (hasCome ? 'tamu' : 'Tamu')));
  const who = new Intl.ListFormat('id').format(names);
  const amount = formatRupiah(payments.reduce((sum, payment) => sum + guestMoneyOf(payment), 0));
  return {
    hasCome,
    told: hasCome
      ? `QRIS otomatis ${amount} dari ${who} sudah masuk`
      : `${who} menyatakan sudah bayar QRIS ${amount}`,
  };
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
