import type { CartLine } from '@/lib/order/cart-line';
import { toMilli } from '@/lib/money/quantity';
import type { StoredLine } from '@/services/order/ground/stored-bill';
import { isRestorableGiftLine } from '@/services/order/price/withdrawn-gifts';

export interface StaleLine {
  id: string;
  name: string;
  /** None for a line whose quantity changed. */
  alasanBatal: string | null;
}

/** The bill changed on another device after this cart had loaded it. */
export class KeranjangNotaBasi extends Error {
  override readonly name = 'KeranjangNotaBasi';

  constructor(readonly barang: readonly StaleLine[]) {
    const daftar = barang
      .map(({ name, alasanBatal }) =>
        alasanBatal === null ? `${name} (diubah)` : `${name} (dibatalkan: ${alasanBatal || 'tanpa alasan'})`,
      )
      .join(', ');
    super(
      `Isi nota ini sudah berubah di perangkat lain sejak dibuka di keranjang: ${daftar}. Ketuk Pembelian baru lalu buka lagi notanya dari daftar meja atau pesanan tersimpan supaya keranjang memuat isi terbarunya.`,
    );
  }
}

export function assertCartNotStale(rows: readonly StoredLine[], cart: readonly CartLine[]): void {
  const stored = new Map(rows.map((row) => [row.id, row]));
  const stale = cart.flatMap((line): StaleLine[] => {
    const row = stored.get(line.line_id);
    const entry = { id: line.line_id, name: line.name };
    if (row?.cancelled === 1 && !(line.dipulihkan && isRestorableGiftLine(row, line))) {
      return [{ ...entry, alasanBatal: row.cancel_reason ?? '' }];
    }
    const loaded = line.jumlah_tersimpan;
    const changed = loaded !== undefined && (!row || toMilli(row.quantity) !== toMilli(loaded));
    return changed ? [{ ...entry, alasanBatal: null }] : [];
  });
  if (stale.length > 0) throw new KeranjangNotaBasi(stale);
}
