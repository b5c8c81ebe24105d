import { readSetting } from '@/db/settings';
import { parseObject } from '@/lib/parse-object';

/** What the last close on this device left in the drawer for the next shift. */
export interface LeftoverCash {
  jumlah: number;
  nama: string | null;
  ditutup: string;
}

export type LeftoverSplit =
  | { ok: true; ditinggal: number; disetor: number; kepada: string }
  | { ok: false; galat: string };

export const MIN_RECEIVER_LENGTH = 2;

export const leftoverCashKey = (outletId: string) => `sisa_laci:${outletId}`;

export async function readLeftoverCash(outletId: string): Promise<LeftoverCash | null> {
  const record = parseObject(await readSetting(leftoverCashKey(outletId)));
  const jumlah = record?.jumlah;
  if (!record || typeof jumlah !== 'number' || !Number.isFinite(jumlah) || jumlah < 0) return null;
  return {
    jumlah,
    nama: typeof record.nama === 'string' ? record.nama : null,
    ditutup: typeof record.ditutup === 'string' ? record.ditutup : '',
  };
}

/** Whether a drawer was ever closed on this device, and what stayed in it: a forced close doesn't say that. */
export async function readLastClose(outletId: string) {
  const [record, left] = await Promise.all([
    readSetting(leftoverCashKey(outletId)),
    readLeftoverCash(outletId),
  ]);
  return { wasClosed: record !== null, left };
}

/** Divides the counted cash into what stays in the drawer and what somebody takes away. */
export function splitLeftoverCash(counted: number, typedLeft: string, receiver: string): LeftoverSplit {
  const digits = typedLeft.replace(/\D/g, '');
  if (!digits) {
    return {
      ok: false,
      galat: 'Isi berapa yang ditinggal di laci. Tulis 0 bila semuanya disetor.',
    };
  }
  const ditinggal = Number(digits);
  if (ditinggal > counted) {
    return { ok: false, galat: 'Yang ditinggal tidak boleh melebihi uang yang dihitung.' };
  }
  const disetor = counted - ditinggal;
  const kepada = disetor > 0 ? receiver.trim() : '';
  if (disetor > 0 && kepada.length < MIN_RECEIVER_LENGTH) {
    return { ok: false, galat: 'Tulis kepada siapa sisanya disetor.' };
  }
  return { ok: true, ditinggal, disetor, kepada };
}
