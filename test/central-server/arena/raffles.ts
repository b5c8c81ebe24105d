/*
 * Answers tablets about draws, takes in the coupons they report and shares out receipts to print,
 * all on the raffles state of one business. Posted coupons are judged one by one, so a refusal
 * leaves the others of the batch standing. An order has to reach the sync records before its
 * coupons do. A receipt stays listed from its first fetch until its selesai call.
 */
import { recordOf, textOf } from '@/lib/parse-object';
import type { Business } from '#test/central-server/business';
import type { Reply, Routes } from '#test/central-server/server';
import { asTablet } from '#test/central-server/tablets';

/** The draws that the owner has set up, and whoever takes part. */
export interface Raffles {
  isActive: boolean;
  excludedItems: string[];
  draws: ({ id: string; urutan_terakhir: number } & Record<string, unknown>)[];
  /** By number. */
  coupons: Map<string, { draw: string; orderId: string }>;
  /** Paid registrations whose receipts wait for a printer. */
  receipts: { id: string; bukti: object; device?: string }[];
}

const PATH = '/api/v1/mobile/sync/arena';

export function newRaffles(): Raffles {
  return { isActive: false, excludedItems: [], draws: [], coupons: new Map(), receipts: [] };
}

export const raffleRoutes: Routes = {
  [`GET ${PATH}`]: asTablet((_call, { name, raffles }, device) =>
    done({
      aktif: raffles.isActive,
      usaha: name,
      kode_perangkat: device.code,
      kecuali_menu: raffles.excludedItems,
      undian: raffles.draws,
    }),
  ),

  [`POST ${PATH}/kupon`]: asTablet(({ body }, business) =>
    done((body.kupon as unknown[]).map((coupon) => takeIn(recordOf(coupon), business))),
  ),

  /** Each goes to one printer, whoever asks first. */
  [`GET ${PATH}/cetak`]: asTablet((_call, { raffles }, device) => {
    // The filter also claims: a receipt without a device gets the asking tablet's id here. That
    // tablet sees it again at each fetch until it is done, while others no longer get it.
    const own = raffles.receipts.filter((receipt) => (receipt.device ??= device.id) === device.id);
    return done(own.map(({ id, bukti }) => ({ id, bukti })));
  }),

  [`POST ${PATH}/cetak/:receipt/selesai`]: asTablet(({ params }, { raffles }) => {
    raffles.receipts = raffles.receipts.filter(({ id }) => id !== params.receipt);
    return done(null);
  }),
};

function takeIn({ nomor, undian_id, urutan, order_id }: Record<string, unknown>, business: Business) {
  const { raffles, sync } = business;
  const [number, orderId] = [textOf(nomor), textOf(order_id)];
  const refuse = (pesan: string) => ({ nomor, status: 'tolak', pesan });
  const known = raffles.coupons.get(number);
  const draw = raffles.draws.find(({ id }) => id === undian_id);
  if (!draw) return refuse('Undian tidak ditemukan.');
  // The same number for the same order passes, so a coupon that is sent twice is answered ok both
  // times.
  if (known && known.orderId !== orderId) return refuse('Nomor kupon sudah dipakai.');
  if (!sync.records.find('orders', orderId)) return refuse('Nota tidak ditemukan.');
  raffles.coupons.set(number, { draw: draw.id, orderId });
  // Coupons may arrive out of order: after 7, a late 5 leaves 7 standing.
  draw.urutan_terakhir = Math.max(draw.urutan_terakhir, Number(urutan));
  return { nomor, status: 'ok', pesan: '' };
}

const done = (data: unknown): Reply => ({ body: { data } });
