/*
 * Holds what guests paid by phone until a tablet settles it. payAsGuest adds a payment, tablets of
 * the outlet concerned see it listed, one of them claims it, and putus records the outcome. With
 * an outcome set, the payment leaves the list and further claims or decisions get a 409.
 */
import type { PembayaranTamu } from '@/lib/order/guest-payment';
import type { Business } from './business';
import type { Reply, Routes } from './server';
import { isForOutlet, outletIdOf } from './sync/outlets';
import { asTablet } from './tablets';

/** What a guest has paid from the phone, and what the tablets have made of it. */
export interface ServerGuestPayment extends PembayaranTamu {
  /**
   * Null as long as nobody has decided; the list and undecided both go by this.
   */
  hasil: 'diterima' | 'ditolak' | 'manual' | null;
  /** The order that was paid with it. */
  order_id: string | null;
  alasan: string | null;
  /** The tablet that settles it, alone. */
  claimedBy: string | null;
}

const PATH = '/api/v1/mobile/sync/pembayaran-tamu';

export const guestPaymentRoutes: Routes = {
  [`GET ${PATH}`]: asTablet((_call, business, device) => ({
    body: {
      data: business.guestPayments.filter(
        (payment) => payment.hasil === null && isPaidAt(outletIdOf(business, device), payment, business),
      ),
    },
  })),

  [`POST ${PATH}/:payment/klaim`]: asTablet(({ params }, business, device) => {
    const found = undecided(business, params.payment);
    if ('status' in found) return found;
    // The first claim stands. The same tablet may repeat it and succeeds again, while another gets
    // the 409 below.
    found.payment.claimedBy ??= device.id;
    if (found.payment.claimedBy !== device.id) {
      return refused(409, 'Pembayaran ini sedang diproses di tablet lain.');
    }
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

export function isPaidAt(outletId: string, { nota }: ServerGuestPayment, { sync }: Business): boolean {
  const orders = nota.map((id) => sync.records.find('orders', id)?.data);
  // Orders that the server does not know yet do not count against an outlet, so a payment for
  // unknown orders alone is listed at each. One known order of another outlet is enough to hide
  // it.
  return orders.every((order) => !order || isForOutlet(sync.records, 'orders', order, outletId));
}

/** A guest pays for these orders. */
export function payAsGuest(
  business: Business,
  payment: Partial<PembayaranTamu> & Pick<PembayaranTamu, 'nota' | 'nominal'>,
): ServerGuestPayment {
  // The given payment is spread last and overrides these defaults. The provider's amount is filled
  // in for the kind otomatis alone.
  const paid: ServerGuestPayment = {
    id: business.sync.records.newId(),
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
    claimedBy: null,
    ...payment,
  };
  business.guestPayments.push(paid);
  return paid;
}

/**
 * Gives either the payment or a ready refusal; callers tell them apart by the presence of status.
 */
function undecided(business: Business, id: string | undefined): { payment: ServerGuestPayment } | Refusal {
  const payment = business.guestPayments.find((known) => known.id === id);
  if (!payment) return refused(404, 'Pembayaran tidak ditemukan.');
  return payment.hasil ? refused(409, 'Pembayaran ini sudah diputuskan.') : { payment };
}

/**
 * Reply may leave its status out. Here it is required, because the callers' check for it depends
 * on its being there.
 */
type Refusal = Required<Reply>;

const refused = (status: number, error: string): Refusal => ({ status, body: { error } });
