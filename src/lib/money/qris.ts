/**
 * The text inside an Indonesian QRIS code (EMV merchant-presented): elements of a two-digit tag, a
 * two-digit length and a value, closed by a checksum.
 */
export interface TlvElement {
  tag: string;
  isi: string;
}

export type QrisPayload = AcceptedQris | { ok: false; alasan: string };

export interface AcceptedQris {
  ok: true;
  payload: string;
  nmid: string;
  nama: string;
  kota: string;
  penerbit: string[];
  /** An amount that the code demands from every guest, whatever the bill says. */
  nominalTetap: string | null;
  biayaLayanan: { jenis: 'tetap' | 'persen'; nilai: string } | null;
}

export const QRIS_MAX_AMOUNT = 9_999_999_999_999;

const PRINTABLE = /^[\x20-\x7e]*$/;
const CHECKSUM_START = '6304';
/** Amount, tip and fees of the static code: the bill alone decides what the guest pays. */
const REPLACED_BY_BILL = ['54', '55', '56', '57', '63'];

/** Reads a merchant's static code; what it refuses it explains to the user. */
export function parseStaticQris(text: string): QrisPayload {
  const payload = text.trim();
  if (!payload) return refused('QR kosong.');
  if (!PRINTABLE.test(payload)) return refused('Ini bukan QRIS: ada karakter di luar standar.');
  const elements = parseTlv(payload);
  if (!elements || elements.length < 2) {
    return refused('Ini bukan QRIS: susunan datanya tidak dikenal.');
  }
  const first = elements[0]!;
  const last = elements.at(-1)!;
  if (first.tag !== '00' || first.isi !== '01') {
    return refused('Ini bukan QRIS: format awalnya tidak dikenal.');
  }
  if (last.tag !== '63' || !/^[\da-f]{4}$/i.test(last.isi)) {
    return refused('Ini bukan QRIS: kode pemeriksa di ujungnya tidak ada.');
  }
  if (qrisCrc16(payload.slice(0, -4)) !== last.isi.toUpperCase()) {
    return refused(
      'QR rusak atau terbaca sebagian: kode pemeriksanya tidak cocok. Foto ulang lebih dekat dan terang.',
    );
  }
  const initiation = valueOf(elements, '01');
  if (initiation === '12') {
    return refused(
      'Ini QRIS bernominal untuk satu transaksi. Unggah QRIS statis dari penerbit, yang tanpa nominal.',
    );
  }
  if (initiation !== '11') return refused('Jenis QRIS tidak dikenal.');
  if (valueOf(elements, '53') !== '360') return refused('Mata uang QRIS ini bukan rupiah.');
  if (valueOf(elements, '58') !== 'ID') return refused('QRIS ini bukan terbitan Indonesia.');
  const national = parseTlv(valueOf(elements, '51') ?? '') ?? [];
  if (valueOf(national, '00') !== 'ID.CO.QRIS.WWW') {
    return refused('QR ini tidak memuat data QRIS nasional. Pakai QRIS resmi yang dicetak penerbit.');
  }
  const nmid = valueOf(national, '02')?.trim();
  if (!nmid) return refused('NMID tidak ada di QRIS ini.');
  const penerbit = issuersOf(elements);
  if (penerbit.length === 0) {
    return refused(
      'Data akun merchant di penerbit tidak ada di QR ini. Pakai QRIS resmi yang dicetak penerbit.',
    );
  }
  const nama = valueOf(elements, '59')?.trim();
  const kota = valueOf(elements, '60')?.trim();
  if (!nama || !kota) return refused('Nama atau kota merchant tidak ada di QRIS ini.');
  return {
    ok: true,
    payload,
    nmid,
    nama,
    kota,
    penerbit,
    nominalTetap: valueOf(elements, '54') ?? null,
    biayaLayanan: feeOf(elements),
  };
}

/** Why a code isn't fit to be shown to guests as it is. */
export function qrisAmountWarning({ nominalTetap, biayaLayanan }: AcceptedQris): string | null {
  if (nominalTetap !== null) {
    return `QRIS ini berisi nominal tetap Rp ${grouped(nominalTetap)}. Di mode Tamu mengetik nominal, tamu membayar nominal itu, bukan tagihannya. Pilih Nominal otomatis atau unggah QRIS tanpa nominal.`;
  }
  if (!biayaLayanan) return null;
  const value = grouped(biayaLayanan.nilai);
  const fee = biayaLayanan.jenis === 'tetap' ? `Rp ${value}` : `${value}%`;
  return `QRIS ini menambahkan biaya layanan ${fee} ke pembayaran tamu. Pilih Nominal otomatis supaya tamu membayar tepat sebesar tagihan. Bisa juga unggah QRIS tanpa biaya layanan.`;
}

/** The merchant's code for one bill: it carries the amount, so that the guest types nothing. */
export function buildDynamicQris(staticText: string, amount: number): string {
  const code = parseStaticQris(staticText);
  if (!code.ok) throw new Error(code.alasan);
  if (!Number.isInteger(amount) || amount < 1 || amount > QRIS_MAX_AMOUNT) {
    throw new Error('Nominal QRIS harus rupiah bulat lebih dari nol.');
  }
  const elements = parseTlv(code.payload)!;
  const currency = elements.find(({ tag }) => tag === '53');
  const written = elements
    .filter(({ tag }) => !REPLACED_BY_BILL.includes(tag))
    .map((element) => {
      if (element.tag === '01') return encodeTlv('01', '12');
      const copy = encodeTlv(element.tag, element.isi);
      return element === currency ? copy + encodeTlv('54', String(amount)) : copy;
    });
  const body = written.join('') + CHECKSUM_START;
  return body + qrisCrc16(body);
}

/** null when the text doesn't split into whole elements. */
export function parseTlv(text: string): TlvElement[] | null {
  const elements: TlvElement[] = [];
  for (let at = 0; at < text.length;) {
    const [, tag, length] = /^(\d\d)(\d\d)/.exec(text.slice(at, at + 4)) ?? [];
    if (!tag || !length) return null;
    const end = at + 4 + Number(length);
    if (end > text.length) return null;
    elements.push({ tag, isi: text.slice(at + 4, end) });
    at = end;
  }
  return elements;
}

export function encodeTlv(tag: string, value: string): string {
  return tag + String(value.length).padStart(2, '0') + value;
}

/** CRC-16/CCITT-FALSE in four capital hexadecimal digits. */
export function qrisCrc16(text: string): string {
  let crc = 0xffff;
  for (let at = 0; at < text.length; at += 1) {
    crc ^= text.charCodeAt(at) << 8;
    for (let bit = 0; bit < 8; bit += 1) {
      crc = (crc & 0x8000 ? (crc << 1) ^ 0x1021 : crc << 1) & 0xffff;
    }
  }
  return crc.toString(16).toUpperCase().padStart(4, '0');
}

function refused(alasan: string): QrisPayload {
  return { ok: false, alasan };
}

function valueOf(elements: readonly TlvElement[], wanted: string): string | undefined {
  return elements.find(({ tag }) => tag === wanted)?.isi;
}

function issuersOf(elements: readonly TlvElement[]): string[] {
  return elements
    .filter(({ tag }) => tag >= '26' && tag <= '45')
    .map(({ isi }) => valueOf(parseTlv(isi) ?? [], '00'))
    .filter((issuer): issuer is string => Boolean(issuer));
}

function feeOf(elements: readonly TlvElement[]): AcceptedQris['biayaLayanan'] {
  const kind = valueOf(elements, '55');
  if (kind === '02') return { jenis: 'tetap', nilai: valueOf(elements, '56') ?? '' };
  if (kind === '03') return { jenis: 'persen', nilai: valueOf(elements, '57') ?? '' };
  return null;
}

/** As Indonesians write numbers; what isn't one stays as it stands in the code. */
function grouped(value: string): string {
  const number = Number(value);
  if (value.trim() === '' || !Number.isFinite(number)) return value;
  return number.toLocaleString('id-ID', { maximumFractionDigits: 10 });
}
