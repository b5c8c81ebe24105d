/** A line of an unpaid bill, as the lists show it from which a part of the bill is picked. */
export interface SplitLine {
  id: string;
  name: string;
  variant_name: string | null;
  quantity: number;
  subtotal: number;
  discount_amount: number;
  /** A gift of a promotion. */
  promo: boolean;
  /** A bundle with contents. */
  paket: boolean;
  /** The dish has a discount of its own. */
  berpotongan: boolean;
  /** Rent of a games table; it never leaves its bill. */
  sewa: boolean;
  /** Some of its portions are made, not all. */
  bertahap: boolean;
  dibuat: number;
  diantar: number;
  /** The kitchen still has to make it. */
  menunggu: boolean;
}

export interface SplitChoice {
  id: string;
  jumlah: number;
}

export interface SplitPlanEntry {
  id: string;
  jumlahPindah: number;
  nilaiPindah: number;
  /** What stays in the bill; 0 when the whole line moves. */
  jumlahSisa: number;
  nilaiSisa: number;
}

export interface SplitPlan {
  pindah: SplitPlanEntry[];
  nilaiPindah: number;
}

/** Whether nothing would stay. A bill can't be divided into all and nothing. */
export function coversWholeBill(
  lines: readonly Pick<SplitLine, 'id' | 'quantity'>[],
  choices: readonly SplitChoice[],
): boolean {
  const chosen = new Map(choices.map(({ id, jumlah }) => [id, jumlah]));
  return lines.every(({ id, quantity }) => (chosen.get(id) ?? 0) >= quantity);
}

export function canSplitLineByUnit(line: SplitLine): boolean {
  return (
    Number.isInteger(line.quantity) &&
    line.quantity > 1 &&
    line.discount_amount === 0 &&
    !line.promo &&
    !line.paket &&
    !line.berpotongan &&
    Number.isInteger(line.subtotal / line.quantity)
  );
}

/** Why the line moves whole or not at all, where somebody might expect otherwise. */
export function wholeOnlyReason(line: SplitLine): string | null {
  if (line.sewa || line.quantity <= 1 || canSplitLineByUnit(line)) return null;
  if (!Number.isInteger(line.quantity)) return 'Jumlah pecahan, hanya bisa dipilih utuh';
  if (line.promo) return 'Hadiah promo, hanya bisa dipilih utuh';
  if (line.paket) return 'Menu paket, hanya bisa dipilih utuh';
  if (line.discount_amount > 0 || line.berpotongan) return 'Ada potongan harga, hanya bisa dipilih utuh';
  return 'Harga per porsi tidak bulat, hanya bisa dipilih utuh';
}

/** What leaves the bill and what stays; refuses what can't be taken apart. */
export function validateSplitSelection(
  lines: readonly SplitLine[],
  choices: readonly SplitChoice[],
): SplitPlan {
  if (choices.length === 0) throw new Error('Pilih barang yang dipisah ke tagihan baru.');
  const left = new Map(lines.map((line) => [line.id, line]));
  const pindah = choices.map(({ id, jumlah }) => {
    const line = left.get(id);
    if (!line) throw new Error('Ada barang yang sudah berubah. Muat ulang nota lalu pilih lagi.');
    left.delete(id);
    return planEntry(line, jumlah);
  });
  if (left.size === 0 && pindah.every(({ jumlahSisa }) => jumlahSisa === 0)) {
    throw new Error(
      'Semua barang terpilih. Untuk membayar seluruhnya, bayar nota ini langsung tanpa dipisah.',
    );
  }
  return { pindah, nilaiPindah: pindah.reduce((sum, { nilaiPindah }) => sum + nilaiPindah, 0) };
}

/** The part that leaves takes what is made and served already, as far as it goes. */
export function splitMadeCounts(moved: number, left: number, made: number, served: number) {
  const cooked = clamp(made, 0, moved + left);
  const brought = clamp(served, 0, cooked);
  const madeMoved = Math.min(cooked, moved);
  const servedMoved = Math.min(brought, moved);
  return {
    pindah: { dibuat: madeMoved, diantar: servedMoved },
    sisa: { dibuat: Math.min(cooked - madeMoved, left), diantar: Math.min(brought - servedMoved, left) },
  };
}

/** Whether the cart holds exactly what the bill has saved. */
export function cartMatchesSavedOrder(
  cart: readonly { line_id: string; quantity: number }[],
  saved: readonly SplitLine[],
): boolean {
  const quantities = new Map(saved.map(({ id, quantity }) => [id, quantity]));
  return (
    cart.length === saved.length &&
    cart.every(({ line_id, quantity }) => quantities.get(line_id) === quantity)
  );
}

function planEntry(line: SplitLine, jumlah: number): SplitPlanEntry {
  const { id, name, quantity, subtotal } = line;
  if (line.sewa) throw new Error(`${name} adalah sewa meja dan tetap di nota sewanya. Pisahkan barang lain.`);
  if (!(jumlah > 0 && jumlah <= quantity)) {
    throw new Error(`Jumlah ${name} yang dipisah melebihi pesanan.`);
  }
  if (jumlah === quantity) {
    return { id, jumlahPindah: quantity, nilaiPindah: subtotal, jumlahSisa: 0, nilaiSisa: 0 };
  }
  if (!Number.isInteger(jumlah) || !canSplitLineByUnit(line)) {
    throw new Error(
      `${name} berpotongan, hadiah promo, paket atau berjumlah pecahan. Pisahkan seluruh barisnya.`,
    );
  }
  const unit = subtotal / quantity;
  const jumlahSisa = quantity - jumlah;
  return {
    id,
    jumlahPindah: jumlah,
    nilaiPindah: unit * jumlah,
    jumlahSisa,
    nilaiSisa: unit * jumlahSisa,
  };
}

function clamp(value: number, low: number, high: number): number {
  return Math.min(high, Math.max(low, value));
}
