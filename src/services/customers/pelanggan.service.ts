/*
 * Finds the customer behind a typed phone number and notes that customer on a bill, without
 * letting a failure stop the sale. A lookup asks the central server first and turns to the
 * tablet's own members and orders when there is no connection. Its result can be handed on when
 * the bill is made, which saves a second request. The code then written on the order is what the
 * tablet can recognise the number by later, when it is offline.
 */
import { query, runBatch } from '@/db/database';
import { readSetting } from '@/db/settings';
import { updateQuietly } from '@/db/statements';
import { formatRupiah } from '@/lib/money/money';
import { rapikanHP } from '@/lib/people/phone-field';
import {
  daftarkanPelangganHP,
  PelangganTanpaKoneksi,
  tanyaPelangganHP,
  type MemberInfo,
  type PelangganPusat,
} from './pelanggan-pusat';

/**
 * A key is missing when the tablet knows nothing of that kind, so an empty object means the number
 * wasn't recognised.
 */
export interface TabletRecognition {
  loyalty?: MemberInfo['loyalty'];
  lokal?: { nama: string; kode: string };
}

/**
 * 'kosong' means the number isn't valid and nobody was asked. 'baru' also covers a server that
 * refused or gave no usable answer, so it doesn't prove that the customer is unknown.
 */
export type CustomerLookup =
  | { st: 'kosong' }
  | { st: 'lama'; p: PelangganPusat; member?: MemberInfo }
  | { st: 'baru'; member?: MemberInfo }
  | { st: 'tanpa-koneksi'; member?: MemberInfo; lokal?: TabletRecognition['lokal'] };

/** Who the number belongs to. It never fails, so that selling always goes on. */
export async function cekPelangganHP(typed: string): Promise<CustomerLookup> {
  const { hp, sah } = rapikanHP(typed);
  if (!sah) return { st: 'kosong' };
  try {
    const { customer, member } = await tanyaPelangganHP(hp);
    // Leaves the key out instead of setting it to null, as the type has no null member.
    const facts = member ? { member } : {};
    return customer ? { st: 'lama', p: customer, ...facts } : { st: 'baru', ...facts };
  } catch (error) {
    // A failure other than a lost connection is treated as a new customer, without a search on the
    // tablet.
    if (!(error instanceof PelangganTanpaKoneksi)) return { st: 'baru' };
    // A failing local search counts as nothing recognised, otherwise its error would escape from
    // this catch block.
    const { loyalty, lokal } = await kenaliDiTablet(hp).catch((): TabletRecognition => ({}));
    return {
      st: 'tanpa-koneksi',
      ...(loyalty ? { member: { loyalty } } : {}),
      ...(lokal ? { lokal } : {}),
    };
  }
}

/** What the tablet itself knows: its loyalty members, and the codes on its orders. */
export async function kenaliDiTablet(typed: string): Promise<TabletRecognition> {
  const { hp, sah } = rapikanHP(typed);
  if (!sah) return {};
  // Stored phones may begin with 0 or 62. The last eight digits are the same in both: 081270000055
  // and 6281270000055 end in 70000055.
  const ending = hp.slice(-8);
  const members = await query<{
    name: string;
    phone: string;
    total_points: number;
    pelanggan_kode: string | null;
    tier: string | null;
  }>(
    `SELECT m.name, m.phone, m.total_points, m.pelanggan_kode, t.name AS tier
     FROM loyalty_members m LEFT JOIN loyalty_tiers t ON t.id = m.tier_id
     WHERE m.outlet_id = ? AND m.is_active = 1 AND substr(m.phone, -8) = ?`,
    [await readSetting('outlet_id'), ending],
  );
  // Newest first, so that the search below takes the latest code. The comparison with '' also
  // leaves out orders whose code is NULL.
  const orders = await query<{
    customer_phone: string;
    pelanggan_kode: string;
    pelanggan_nama: string | null;
  }>(
    `SELECT customer_phone, pelanggan_kode, pelanggan_nama FROM orders
     WHERE pelanggan_kode <> '' AND substr(customer_phone, -8) = ? ORDER BY created_at DESC LIMIT 20`,
    [ending],
  );
  // Different numbers can share their last eight digits, such as 081270000055 and 081370000055, so
  // the whole tidied number decides.
  const member = members.find(({ phone }) => rapikanHP(phone).hp === hp);
  const order = orders.find(({ customer_phone }) => rapikanHP(customer_phone).hp === hp);
  // A code on an order goes before the one on the member's row, which serves only when no order
  // matches.
  const lokal = order
    ? { nama: order.pelanggan_nama ?? '', kode: order.pelanggan_kode }
    : member?.pelanggan_kode
      ? { nama: member.name, kode: member.pelanggan_kode }
      : undefined;
  return {
    ...(lokal ? { lokal } : {}),
    ...(member
      ? {
          loyalty: {
            nama: member.name,
            ...(member.tier ? { tier: member.tier } : {}),
            poin: member.total_points,
            hp: member.phone,
          },
        }
      : {}),
  };
}

/** The customer to note on a bill; null when there is none to be had now. It never fails. */
export async function pelangganUntukNota(
  typed: string,
  nama: string,
  lookup?: CustomerLookup,
): Promise<PelangganPusat | null> {
  const { hp, sah } = rapikanHP(typed);
  // After a lookup without connection no registration is tried, so the bill doesn't wait for the
  // server again.
  if (!sah || lookup?.st === 'tanpa-koneksi') return null;
  // The number may have been changed since the lookup, so its customer counts only if the numbers
  // still agree. A customer that came without a number is taken to have the typed one.
  if (lookup?.st === 'lama' && rapikanHP(lookup.p.hp || typed).hp === hp) return lookup.p;
  // Reached without a lookup, after 'baru', or when the looked-up customer has another number. A
  // failed registration gives a bill without a customer.
  return daftarkanPelangganHP(hp, nama.trim()).catch(() => null);
}

export async function catatPelangganDiNota(orderId: string, { kode, nama }: PelangganPusat): Promise<void> {
  // The server knows whose phone this is: the code came from there.
  await runBatch([updateQuietly('orders', orderId, { pelanggan_kode: kode, pelanggan_nama: nama })]);
}

/** One line for each membership. */
export function teksMember(member: MemberInfo | null | undefined): string[] {
  const { loyalty, loyalty_lain: elsewhere = [], arena } = member ?? {};
  // Missing parts are dropped before joining, so no separator is left hanging: without a tier the
  // line reads 'Member Loyalty · 12 poin'.
  return [
    ...(loyalty
      ? [['Member Loyalty', loyalty.tier, pointsText(loyalty.poin)].filter(Boolean).join(' · ')]
      : []),
    ...elsewhere.map(({ outlet, poin }) =>
      [`Member Loyalty di ${outlet}`, pointsText(poin)].filter(Boolean).join(': '),
    ),
    ...(arena ? [`Member Arena ${arena.nomor} · saldo ${formatRupiah(arena.saldo)}`] : []),
  ];
}

/**
 * Only an unknown balance gives no text. A balance of 0 is shown as '0 poin', and 1250 as '1.250
 * poin'.
 */
function pointsText(points: number | undefined): string {
  return points === undefined ? '' : `${points.toLocaleString('id-ID')} poin`;
}
