import { PerluPersetujuan, type WantedApproval } from '@/lib/people/approval';

/** Refusals that a screen answers with a question of its own, instead of showing their sentence. */

export interface CancelledLine {
  id: string;
  name: string;
  quantity: number;
  satuan: string | null;
}

/** Saved lines were reduced without a reason; the screen asks for one. */
export class PerluPembatalanBarang extends Error {
  override readonly name = 'PerluPembatalanBarang';

  constructor(readonly barang: readonly CancelledLine[]) {
    super('Barang yang sudah tersimpan di nota hanya bisa dikurangi dengan alasan pembatalan.');
  }
}

/** Others have ordered for the bill since it was opened: whoever pays it first leaves that due. */
export class PesananMenyusul extends Error {
  override readonly name = 'PesananMenyusul';

  constructor() {
    super('Ada pesanan baru di bill ini. Muat ulang bill, lalu periksa totalnya.');
  }
}

/** A bill must be found again: by its table, or by a name. */
export class PerluNamaPembeli extends Error {
  override readonly name = 'PerluNamaPembeli';

  constructor() {
    super('Isi nama pembeli supaya nota tanpa meja ini mudah ditemukan.');
  }
}

/** A discount is larger than the cashier may give alone, or has outgrown what a superior allowed. */
export class PerluPersetujuanDiskon extends PerluPersetujuan {
  override readonly name = 'PerluPersetujuanDiskon';

  constructor(sentence: string, details: WantedApproval['details']) {
    super(sentence, { right: 'can_discount_bypass_approval', details });
  }
}

/** The stock doesn't allow the sale now. Nothing is wrong with the payment itself. */
export class StokDitolak extends Error {
  override readonly name = 'StokDitolak';
}
