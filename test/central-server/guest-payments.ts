import type { PembayaranTamu } from '@/lib/order/guest-payment';
import type { Business } from './business';
import type { Reply, Routes } from './server';
import { asTablet } from './tablets';

/** What a guest has paid from the phone, and what the tablets have made of it. */
export interface ServerGuestPayment extends PembayaranTamu {
  hasil: 'diterima' | 'ditolak' | 'manual' | null;
  /** The order that was paid with it. */
  order_id: string | null;
  alasan: string | null;
  /** The tablet that is settling it, and since when. */
  claim: { device: string; at: number } | null;
}

const PATH = '/api/v1/mobile/sync/pembayaran-tamu';
/** A tablet that has said nothing more by then has given up, or died. */
const CLAIM_MS = 2 * 60_000;

export const guestPaymentRoutes: Routes = {
  [`GET ${PATH}`]: asTablet((_call, business) => ({
    body: { data: business.guestPayments.filter(({ hasil }) => hasil === null) },
  })),

  [`POST ${PATH}/:payment/klaim`]: asTablet(({ params }, business, device) => {
    const found = undecided(business, params.payment);
    if ('status' in found) return found;
    const { claim } = found.payment;
    const isTaken = claim !== null && claim.device !== device.id && Date.now() - claim.at < CLAIM_MS;
    if (isTaken) return refused(409, 'Pembayaran ini sedang diproses di tablet lain.');
    found.payment.claim = { device: device.id, at: Date.now() };
    return { body: { data: null } };
  }),

  [`POST ${PATH}/:payment/putus`]: asTablet(({ params, body }, business) => {
    const found = undecided(business, params.payment);
    if ('status' in found) return found;
    const { hasil, order_id: orderId, alasan } = body;
    Object.assign(found.payment, { hasil, order_id: orderId ?? null, alasan: alasan ?? null });
    return { body: { data: null } };
  }),
};

/** A guest pays for these orders. */
export function payAsGuest(
  business: Business,
  payment: Partial<PembayaranTamu> & Pick<PembayaranTamu, 'nota' | 'nominal'>,
): ServerGuestPayment {
  const paid: ServerGuestPayment = {
    id: `bayar-${business.guestPayments.length + 1}`,
    jenis: 'statis',
    tagihan_tamu_id: null,
    tagihan_kode: 'T-182',
    nominal_penyedia: payment.jenis === 'otomatis' ? payment.nominal : null,
    nama: 'Ratna',
    hp: '',
    referensi: '',
    hasil: null,
    order_id: null,
    alasan: null,
    claim: null,
    ...payment,
  };
  business.guestPayments.push(paid);
  return paid;
}

function undecided(business: Business, id: string | undefined): { payment: ServerGuestPayment } | Refusal {
  const payment = business.guestPayments.find((known) => known.id === id);
  if (!payment) return refused(404, 'Pembayaran tidak ditemukan.');
  return payment.hasil ? refused(409, 'Pembayaran ini sudah diputuskan.') : { payment };
}

type Refusal = Required<Reply>;

const refused = (status: number, error: string): Refusal => ({ status, body: { error } });
