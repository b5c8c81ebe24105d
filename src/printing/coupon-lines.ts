import type { ArenaDraw } from '@/lib/arena/raffle';
import { formatWibClock } from '@/lib/time';
import { formatReceiptMoney, RECEIPT_COLUMNS, repeatChar, type PaperWidth } from './receipt-lines';
import type { StyledLine, PaperLook } from './styled-line';

/** A coupon that a sale has earned. */
export interface VisitorCoupon {
  usaha: string;
  undian: ArenaDraw;
  nomor: string;
  /** Which one it is of those that this sale has earned in the draw. */
  ke: number;
  dari: number;
  nota_nomor: string;
  waktu: string;
  ulang: boolean;
}

/** What a tournament's player has paid for, as the server tells it. */
export interface ParticipantReceipt {
  usaha: string;
  turnamen: string;
  tanggal: string;
  peserta: string;
  hc?: string | number;
  nomor_peserta: number;
  nota_nomor?: string;
  nota_total?: number;
  cara_bayar?: string;
  dibayar_pada?: string;
  htm_nama?: string;
  jadwal_undi?: string;
  nomor_kupon: string;
  hp?: string;
  /** How often it came out already. */
  dicetak?: number;
}

const PAYMENT_WORDS: Readonly<Record<string, string>> = {
  cash: 'Tunai',
  qris: 'QRIS',
  transfer: 'Transfer',
  edc: 'Kartu',
  credit: 'Bon',
  saldo: 'Saldo',
  split: 'Campuran',
};
const COPY = 'CETAK ULANG';
const LABEL_WIDTH = 11;
const dayDate = new Intl.DateTimeFormat('id-ID', {
  weekday: 'long',
  day: 'numeric',
  month: 'short',
  year: 'numeric',
  timeZone: 'UTC',
});

export function visitorCouponLines(coupon: VisitorCoupon, paper: PaperWidth): StyledLine[] {
  const { undian, nota_nomor, ulang, ke, dari } = coupon;
  const width = RECEIPT_COLUMNS[paper];
  const mark = ulang ? COPY : '';
  return [
    ...lines('title', width, mark, coupon.usaha.toUpperCase()),
    ...lines('centre', width, undian.nama, `Nota ${nota_nomor} ${formatWibClock(coupon.waktu)}`),
    ...lines('centre', width, ...drawRuleText(undian), dari > 1 ? `Kupon ${ke} dari ${dari}` : ''),
    ...couponTailLines('KUPON UNDIAN - PENGUNJUNG', coupon.nomor, undian, width, mark, [
      `Nota : ${nota_nomor}`,
      'Nama : ......................',
    ]),
  ];
}

export function participantReceiptLines(receipt: ParticipantReceipt, paper: PaperWidth): StyledLine[] {
  const { nota_nomor, cara_bayar, dibayar_pada, htm_nama, hp, dicetak = 0 } = receipt;
  const width = RECEIPT_COLUMNS[paper];
  const rule = repeatChar('-', width);
  const mark = dicetak > 0 ? `SALINAN KE-${dicetak + 1}` : '';
  const facts = {
    Peserta: receipt.peserta,
    HC: receipt.hc || '-',
    'No peserta': String(receipt.nomor_peserta).padStart(3, '0'),
    ...(nota_nomor && {
      HTM: formatReceiptMoney(receipt.nota_total ?? 0),
      Nota: nota_nomor,
      Bayar: PAYMENT_WORDS[cara_bayar ?? ''] ?? (cara_bayar || '-'),
    }),
    ...(dibayar_pada && { Waktu: formatWibClock(dibayar_pada) }),
  };
  return [
    ...lines('title', width, mark, receipt.usaha.toUpperCase()),
    ...lines('centre', width, receipt.turnamen, formatDayDate(receipt.tanggal), rule),
    ...lines('title', width, 'BUKTI LUNAS PENDAFTARAN'),
    ...lines(
      undefined,
      width,
      ...Object.entries(facts).map(([label, value]) => `${label.padEnd(LABEL_WIDTH)}: ${value}`),
      ...(htm_nama ? [rule, 'Paket diterima:', `[ ] 1 ${htm_nama}`] : []),
    ),
    ...couponTailLines('KUPON UNDIAN - PESERTA', receipt.nomor_kupon, receipt, width, mark, [
      `Nama : ${receipt.peserta}`,
      `HP   : ${hp ? maskPhone(hp) : '-'}`,
    ]),
  ];
}

/** The guest keeps what stands above the cut, the organisers draw from what stands below it. */
function couponTailLines(
  title: string,
  number: string,
  { tanggal, jadwal_undi }: Pick<ArenaDraw, 'tanggal' | 'jadwal_undi'>,
  width: number,
  copyMark: string,
  below: readonly string[],
): StyledLine[] {
  const drawn = jadwal_undi ? `${formatDayDate(tanggal ?? '')} ${jadwal_undi}` : 'di akhir acara';
  return [
    ...lines(undefined, width, repeatChar('=', width)),
    ...lines('title', width, title),
    ...lines('number', width, number),
    ...lines('centre', width, `Diundi ${drawn}`),
    ...lines('centre', width, '- - - potong di sini - - -'),
    ...lines('title', width, 'KUPON UNDIAN - ARSIP PANITIA', copyMark),
    ...lines('number', width, number),
    ...lines(undefined, width, ...below),
  ];
}

function drawRuleText({ aturan_penonton, kelipatan_rp, minimal_belanja }: ArenaDraw): string[] {
  const rule = {
    barang: '1 kupon tiap barang',
    kelipatan: `Belanja ${formatReceiptMoney(kelipatan_rp)} = 1 kupon`,
  }[aturan_penonton];
  const minimum = minimal_belanja > 0 ? [`Belanja min. ${formatReceiptMoney(minimal_belanja)}`] : [];
  return [rule ?? '1 kupon tiap transaksi', ...minimum];
}

/** One for each text that says something, cut where the paper ends. */
function lines(look: PaperLook | undefined, width: number, ...texts: string[]): StyledLine[] {
  return texts.filter(Boolean).map((text) => ({ text: text.slice(0, width), look }));
}

/** "Sabtu, 3 Jan 2026" */
function formatDayDate(day: string): string {
  const date = new Date(`${day}T00:00:00Z`);
  return Number.isNaN(date.getTime()) ? day : dayDate.format(date);
}

function maskPhone(phone: string): string {
  return phone.length < 8 ? phone : `${phone.slice(0, 4)}****${phone.slice(-3)}`;
}
