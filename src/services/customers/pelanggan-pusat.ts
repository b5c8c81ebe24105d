import { askServer } from '@/services/central/ask-server';
import { recordOf } from '@/lib/parse-object';
import { rapikanHP } from '@/lib/people/phone-field';

/** One phone number is one customer of the business, with a personal code that never changes. */
export interface PelangganPusat {
  hp: string;
  /** May be empty. */
  nama: string;
  kode: string;
  /** Whether the code already unlocks the member's balance. */
  terverifikasi: boolean;
}

export interface MemberInfo {
  loyalty?: { nama: string; tier?: string; poin?: number; hp?: string };
  /** At other outlets of the business. */
  loyalty_lain?: { outlet: string; poin?: number }[];
  arena?: { nomor: string; saldo: number };
}

export class PelangganTanpaKoneksi extends Error {
  override readonly name = 'PelangganTanpaKoneksi';
  constructor() {
    super('Tidak ada koneksi ke pusat.');
  }
}

const PATH = '/api/v1/mobile/sync/pelanggan';
const LIMIT_MS = 8000;
const UNREADABLE = 'Data pelanggan belum bisa dibaca.';
const NOT_ACTIVATED = 'Kode belum bisa diaktifkan.';

/** What the central server knows of the tidied number. */
export async function tanyaPelangganHP(
  hp: string,
): Promise<{ customer: PelangganPusat | null; member: MemberInfo | null }> {
  const data = await ask('GET', `${PATH}?hp=${encodeURIComponent(hp)}`, UNREADABLE);
  return { customer: knownCustomer(data), member: readMemberInfo(data.member) };
}

/** Registers the tidied number, or gives the customer who already has it. */
export async function daftarkanPelangganHP(hp: string, nama = ''): Promise<PelangganPusat | null> {
  return knownCustomer(await ask('PUT', PATH, UNREADABLE, { hp, nama }));
}

/** From now on the personal code unlocks the member's balance. */
export async function aktifkanKodePelanggan(typed: string): Promise<PelangganPusat> {
  const { hp } = rapikanHP(typed);
  const customer = readCustomer((await ask('POST', `${PATH}/aktifkan`, NOT_ACTIVATED, { hp })).pelanggan);
  if (!customer) throw new Error(NOT_ACTIVATED);
  return customer;
}

type Answer = Record<string, unknown>;

/** The data of the answer. No answer is one failure, a refusal is another. */
async function ask(
  method: 'GET' | 'PUT' | 'POST',
  path: string,
  refusal: string,
  body?: object,
): Promise<Answer> {
  const answer = await askServer({ path, method, body, as: 'registered', limitMs: LIMIT_MS });
  if (answer.kind === 'unreachable') throw new PelangganTanpaKoneksi();
  if (answer.kind === 'refused') throw new Error(text(answer.reply.error) || refusal);
  return recordOf(answer.data);
}

function knownCustomer({ ada, pelanggan }: Answer): PelangganPusat | null {
  return ada === true ? readCustomer(pelanggan) : null;
}

function readCustomer(value: unknown): PelangganPusat | null {
  if (!value) return null;
  const { hp, nama, kode, terverifikasi } = recordOf(value);
  return { hp: text(hp), nama: text(nama), kode: text(kode), terverifikasi: terverifikasi !== false };
}

function readMemberInfo(value: unknown): MemberInfo | null {
  const { loyalty, loyalty_lain, arena } = recordOf(value);
  const [here, games] = [recordOf(loyalty), recordOf(arena)];
  const elsewhere = (Array.isArray(loyalty_lain) ? loyalty_lain : [])
    .map(recordOf)
    .filter(({ outlet }) => text(outlet) !== '')
    .map(({ outlet, poin }) => ({ outlet: text(outlet), ...points(poin) }));
  const facts: MemberInfo = {
    ...(text(here.nama)
      ? {
          loyalty: {
            nama: text(here.nama),
            ...(text(here.tier) ? { tier: text(here.tier) } : {}),
            ...points(here.poin),
            ...(text(here.hp) ? { hp: text(here.hp) } : {}),
          },
        }
      : {}),
    ...(elsewhere.length > 0 ? { loyalty_lain: elsewhere } : {}),
    ...(text(games.nomor) ? { arena: { nomor: text(games.nomor), saldo: Number(games.saldo) || 0 } } : {}),
  };
  return Object.keys(facts).length > 0 ? facts : null;
}

function points(value: unknown): { poin?: number } {
  return typeof value === 'number' ? { poin: value } : {};
}

function text(value: unknown): string {
  return typeof value === 'string' || typeof value === 'number' ? String(value) : '';
}
