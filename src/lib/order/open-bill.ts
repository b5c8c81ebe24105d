import { namaPembeli, normalNama } from '@/lib/people/buyer-name';
import { rentedUnit } from './bill-notes';
import type { OrderType } from './order-values';

/** What guests will pay in one go: the unpaid orders that belong together. */
export interface OpenBillCard {
  kunci: string;
  /** The guests' own bill, to which they order from their phones. */
  tagihanId: string | null;
  arenaSesiId: string | null;
  mejaArena: string | null;
  /** "T-182" */
  kode: string | null;
  nama: string | null;
  kodePribadi: string | null;
  hp: string | null;
  /** The oldest first, as their numbers. */
  orderIds: string[];
  /** As on paper. */
  nomor: string[];
  /** What the dashboard calls them. */
  nomorPusat: string[];
  orderType: OrderType;
  meja: string[];
  /** The first order that is at one of them. */
  idDiMeja?: string;
  /** The dishes that are charged now. */
  jumlahMenu: number;
  jumlahSemua: number;
  total: number;
  /** With what isn't made yet. */
  totalSemua: number;
  belumDibuat: number;
  /** The outlet charges only what is made. */
  hanyaDibuat: boolean;
  pertama: string;
  terakhir: string;
  /** Not all of it was ordered by the guests themselves. */
  adaNotaKasir?: true;
  /** Guests have ordered dishes of it from their phones, and wait for them. */
  dariHp?: true;
  /** The floor plan shows it at its table. */
  diDenah?: true;
  /** Why the bill is thought to be the same buyer's. */
  cocok?: 'bill' | 'tagihan' | 'hp' | 'nama';
}

/** Open Bill lists those of the games apart. */
export type BillKind = 'kafe' | 'arena';

/** The number by which a bill is found, and how many more orders it has. */
export function billNumberLabel({ nomor }: Pick<OpenBillCard, 'nomor'>): string {
  return `#${nomor[0]}${nomor.length > 1 ? ` +${nomor.length - 1}` : ''}`;
}

/** For calling off all that its guests would pay in one go. */
export function wholeBill(card: OpenBillCard) {
  return {
    orderIds: card.orderIds,
    order: {
      id: card.orderIds[0]!,
      local_order_number: billNumberLabel(card).slice(1),
      total: card.total,
      order_type: card.orderType,
    },
  };
}

/** What guests have ordered themselves isn't called off over their heads, nor what players eat with their game. */
export function canCancelBill({ orderIds, arenaSesiId, dariHp }: OpenBillCard): boolean {
  return !dariHp && (orderIds.length === 1 || !arenaSesiId);
}

/** An unpaid order with what its dishes come to. */
export interface UnpaidOrder {
  id: string;
  tagihan_tamu_id: string | null;
  tagihan_kode: string | null;
  arena_sesi_id: string | null;
  arena_meja: string | null;
  notes: string | null;
  /** 1 for the rent of a game. */
  isRent: number;
  customer_name: string | null;
  customer_phone: string | null;
  pelanggan_kode: string | null;
  asal_pusat: number | null;
  server_order_number: string | null;
  local_order_number: string;
  order_type: OrderType;
  table_number: string | null;
  /** 1 where guests wait for dishes that they have ordered from their phones. */
  isFromPhone: number;
  /** 1 for the bill that its table shows. */
  isTables?: number;
  created_at: string;
  total: number;
  totalSemua: number;
  jumlahMenu: number;
  jumlahSemua: number;
  belum: number;
}

export type BillMembership = Pick<UnpaidOrder, 'id' | 'tagihan_tamu_id' | 'arena_sesi_id'>;

/** Orders with the same key are paid together. A game's bill takes along what its players order. */
export function kunciBill({ id, tagihan_tamu_id, arena_sesi_id }: BillMembership): string {
  if (arena_sesi_id) return `arena:${arena_sesi_id}`;
  return tagihan_tamu_id ? `tagihan:${tagihan_tamu_id}` : `nota:${id}`;
}

/** A bill of which the kitchen has made nothing yet costs nothing yet, where only what is made is charged. */
export function tampilDiOpenBill({
  hanyaDibuat,
  jumlahMenu,
  belumDibuat,
}: Pick<OpenBillCard, 'hanyaDibuat' | 'jumlahMenu' | 'belumDibuat'>): boolean {
  return !(hanyaDibuat && jumlahMenu === 0 && belumDibuat > 0);
}

/** The table or court that a game is played at. */
export function arenaUnitName({
  arena_meja,
  notes,
  isRent,
}: Pick<UnpaidOrder, 'arena_meja' | 'notes' | 'isRent'>): string | null {
  return arena_meja || (isRent === 1 ? rentedUnit(notes) : null);
}

/** The buyer whom an order's card names. */
export function shownBuyer(order: UnpaidOrder, unit: string | null): string | null {
  const isShared = order.tagihan_tamu_id || order.arena_sesi_id;
  return (isShared ? namaPembeli(order.customer_name, unit) : order.customer_name) || null;
}

/** The cards of these orders, which come with the oldest first; the bill that moved last leads. */
export function groupBills(orders: readonly UnpaidOrder[], hanyaDibuat: boolean): OpenBillCard[] {
  const cards = new Map<string, OpenBillCard>();
  for (const order of orders) {
    const kunci = kunciBill(order);
    const card = cards.get(kunci) ?? emptyCard(kunci, order, hanyaDibuat);
    cards.set(kunci, card);
    addOrder(card, order);
  }
  return sorted([...cards.values()]);
}

function emptyCard(kunci: string, order: UnpaidOrder, hanyaDibuat: boolean): OpenBillCard {
  return {
    kunci,
    tagihanId: null,
    arenaSesiId: order.arena_sesi_id || null,
    mejaArena: null,
    kode: null,
    nama: null,
    kodePribadi: null,
    hp: null,
    orderIds: [],
    nomor: [],
    nomorPusat: [],
    orderType: order.order_type,
    meja: [],
    jumlahMenu: 0,
    jumlahSemua: 0,
    total: 0,
    totalSemua: 0,
    belumDibuat: 0,
    hanyaDibuat,
    pertama: order.created_at,
    terakhir: order.created_at,
  };
}

function addOrder(card: OpenBillCard, order: UnpaidOrder): void {
  if (card.arenaSesiId) card.mejaArena = order.arena_meja || card.mejaArena || arenaUnitName(order);
  card.nama ??= shownBuyer(order, card.mejaArena);
  if (!card.tagihanId && order.tagihan_tamu_id) {
    card.tagihanId = order.tagihan_tamu_id;
    card.kode = order.tagihan_kode ? `T-${order.tagihan_kode}` : null;
  }
  card.kodePribadi ??= order.pelanggan_kode || null;
  card.hp ??= order.customer_phone?.trim() || null;
  if (!order.asal_pusat) card.adaNotaKasir = true;
  if (order.isFromPhone === 1) card.dariHp = true;
  if (order.isTables === 1) card.diDenah = true;
  if (order.table_number) {
    card.idDiMeja ??= order.id;
    if (!card.meja.includes(order.table_number)) card.meja.push(order.table_number);
  }
  card.orderIds.push(order.id);
  card.nomor.push(order.local_order_number);
  if (order.server_order_number) card.nomorPusat.push(order.server_order_number);
  card.total += order.total;
  card.totalSemua += order.totalSemua;
  card.jumlahMenu += order.jumlahMenu;
  card.jumlahSemua += order.jumlahSemua;
  card.belumDibuat += order.belum;
  card.terakhir = order.created_at;
}

/** A guest's game and food stand next to each other, the game first. */
function sorted(cards: readonly OpenBillCard[]): OpenBillCard[] {
  const groupOf = (card: OpenBillCard) => card.tagihanId ?? card.kunci;
  const latest = new Map<string, string>();
  for (const card of cards) {
    const group = groupOf(card);
    if (card.terakhir > (latest.get(group) ?? '')) latest.set(group, card.terakhir);
  }
  const compare = (a: string, b: string) => (a < b ? -1 : a > b ? 1 : 0);
  return cards.toSorted((a, b) => {
    const [one, other] = [groupOf(a), groupOf(b)];
    if (one !== other) return compare(latest.get(other)!, latest.get(one)!) || compare(one, other);
    return Number(Boolean(b.arenaSesiId)) - Number(Boolean(a.arenaSesiId)) || compare(b.terakhir, a.terakhir);
  });
}

/** The food of somebody who plays. */
export function billKafeSesi(
  cards: readonly OpenBillCard[],
  session: { tagihan_tamu_id: string | null; tamu_nama: string | null },
): OpenBillCard[] {
  const guest = normalNama(session.tamu_nama);
  return cards.filter(
    (card) =>
      !card.arenaSesiId &&
      tampilDiOpenBill(card) &&
      ((session.tagihan_tamu_id && card.tagihanId === session.tagihan_tamu_id) ||
        (guest !== '' && normalNama(card.nama) === guest)),
  );
}
