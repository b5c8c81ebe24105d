import type { KitchenPrintAlertEntry } from '@/stores/kitchen-print.store';

export function alertTitle(entry: KitchenPrintAlertEntry): string {
  const { judul, kabar, hanyaLabel, nomor } = entry;
  if (judul) return judul;
  const what = kabar ? 'Kabar pesanan' : hanyaLabel ? 'Label pesanan' : 'Pesanan';
  return `${what} ${nomor} ${printState(entry)}`;
}

function printState({ hanyaLabel, mungkinTercetak }: KitchenPrintAlertEntry): string {
  if (mungkinTercetak) return 'mungkin sudah tercetak';
  return hanyaLabel ? 'belum tercetak' : 'belum sampai ke dapur';
}

export function hintFor({ hanyaLabel, mungkinTercetak }: KitchenPrintAlertEntry): string {
  if (mungkinTercetak) {
    const mark = hanyaLabel ? 'ULANG' : 'MUNGKIN SUDAH TERCETAK';
    return `Lihat dulu apakah kertasnya sudah keluar. Cetak ulangnya bertanda ${mark}.`;
  }
  return hanyaLabel
    ? 'Periksa printer label dan kertasnya lalu cetak ulang. Kertas dapurnya sudah keluar.'
    : 'Periksa printer dan kertasnya lalu cetak ulang. Sementara itu sampaikan pesanannya langsung ke dapur.';
}

/** All of them in one line. Orders and labels are counted apart, in the words that each has alone. */
export function summaryOf(entries: readonly KitchenPrintAlertEntry[]): string {
  const owed = new Map<string, number>();
  for (const entry of entries) {
    if (entry.kabar) continue;
    const missing = `${entry.hanyaLabel ? 'label' : 'pesanan'} ${printState(entry)}`;
    owed.set(missing, (owed.get(missing) ?? 0) + 1);
  }
  const news = entries.filter(({ kabar }) => kabar);
  // Money that somebody has to give back mustn't hide behind new orders.
  const first = news.find(({ info }) => !info) ?? (news.length === 1 ? news[0] : undefined);
  const others = news.length - (first?.judul ? 1 : 0);
  return [
    first?.judul,
    ...Array.from(owed, ([missing, count]) => `${count} ${missing}`),
    others > 0 && `${others} kabar ${first?.judul ? 'lain' : 'pesanan'}`,
  ]
    .filter(Boolean)
    .join(', ');
}
