/*
 * Builds whole receipts from one sample order and outlet and compares the text that would be
 * printed. Each test changes only the fields it is about, through `receipt`, which lays its
 * changes over the samples and uses 58 mm paper unless told otherwise. Expected lines are written
 * out with their blanks, so they also pin down the alignment on 32 columns.
 */
import { expect, test } from 'vitest';
import type { Tables } from '@/db/rows';
import type { PaymentPart } from '@/lib/money/split-payment';
import { RECEIPT_TEMPLATES, type ReceiptItem } from './receipt-items';
import { buildReceiptText, type ReceiptOptions, type ReceiptOrder } from './receipt-text';

/**
 * The cast hides that other columns are absent: code that reads one of them gets undefined here.
 */
const outlet = { name: 'Kafe Senja', receipt_footer: 'a\nb\nc\nd' } as Tables['outlets'];
const order: ReceiptOrder = {
  id: 'a1b2c3d4-0000',
  local_order_number: 'T1-20261223-0042',
  created_at: '2026-12-23T02:41:05Z',
  order_type: 'takeaway',
  subtotal: 100_000,
  total: 100_000,
  payment_method: 'cash',
};
/**
 * The name has 38 letters, more than the 32 of a line. Its first five words fill a line exactly,
 * which shows in 'rinci'; behind "2x " the fifth no longer fits.
 */
const rice = item('Nasi Goreng Spesial Seafood Cumi Udang', 2, 37_000);

test.each([
  ['ringkas', ['2x Nasi Goreng Spesial Seafood', '  Cumi Udang           Rp 74.000']],
  ['nama-dulu', ['Nasi Goreng Spe...  2x    74.000']],
  ['rinci', ['Nasi Goreng Spesial Seafood Cumi', 'Udang', '  2 x 37.000 =            74.000']],
  ['tabel', ['Nasi Goreng Spesia   2    74.000']],
  ['satuan', ['2x Nasi Goreng Spesial Seafood', '  Cumi Udang           Rp 74.000', '  @ Rp 37.000']],
] as const)('"%s" lays out a long name', (template, lines) => {
  expect(itemsOn(receipt({}, [rice], { receipt_template: template }))).toEqual(lines);
});

// The changes leave the subtotal at 74.000, so a discount of 74.000 makes the dish free and one of
// 4.000 leaves 70.000.
test.each([
  [{ discount_amount: 74_000 }, ['  Cumi Udang              GRATIS']],
  [{ discount_amount: 4000 }, ['  Cumi Udang           Rp 70.000', '  Diskon               -Rp 4.000']],
  [{ quantity: 1.5, satuan: 'kg', name: 'Gula' }, ['1,5 kg Gula            Rp 74.000']],
  [{ name: 'Paket', komponen: [{ name: 'Es Teh', quantity: 2 }] }, ['  - Es Teh x2']],
  [{ name: 'Mi', notes: 'jangan pakai bawang goreng sama sekali' }, ['    sama sekali']],
  [{ name: 'x'.repeat(200) }, [`  ${'x'.repeat(30)}`]],
  [{ name: 'Kopi', cancelled: 1 }, []],
])('a dish with %o ends with %o', (changes, lines) => {
  const shown = itemsOn(receipt({}, [{ ...rice, ...changes }]));
  // An empty list has to be compared as a whole, since the loop would check nothing and pass.
  if (lines.length === 0) expect(shown).toEqual([]);
  else for (const line of lines) expect(shown).toContain(line);
});

test('a deposit and a tip lead to what was paid, and the change is what comes back of the cash', () => {
  // To pay: 120.000 - 50.000 deposit + 5.000 tip = 75.000. Of 100.000 in cash, 25.000 comes back,
  // and the note about two guests makes each share 37.500.
  const money = { total: 120_000, deposit_amount: 50_000, tip_amount: 5000, cash_tendered: 100_000 };
  const text = receipt({ ...money, rounding_amount: -200, notes: 'Bagi rata 2 orang' });
  for (const line of [
    'Pembulatan               -Rp 200',
    'DP diterima           -Rp 50.000',
    'Tip pelayan             Rp 5.000',
    'TOTAL DIBAYAR          Rp 75.000',
    'Kembalian              Rp 25.000',
    'Bagian 2 dari 2        Rp 37.500',
  ]) {
    expect(text.split('\n')).toContain(line);
  }
  // The sample footer has four lines, and the last must not print. One letter centred on 32
  // columns has floor(31 / 2) = 15 blanks before it.
  expect(text).not.toContain('\n               d');
});

test('guests who share a bill each see their own part', () => {
  const pembayaran = [part(1, 'cash', 60_000), part(2, 'qris', 40_000)];
  const split = { payment_method: 'split', pembayaran } as const;
  expect(receipt(split)).toContain('Bayar: Campuran\nTunai (bagian 1)       Rp 60.000\n');
  const own = receipt(split, [rice], {}, { bagianKe: 2 });
  expect(own).toContain('Bagian 2 dari 2\nQRIS                   Rp 40.000\n');
  expect(own).not.toContain('Rp 60.000');
});

test('a bill always says whose it is, and never that it was paid', () => {
  // The outlet hides all three on its receipts. A bill has to show them all the same, and the last
  // check proves that the settings do work on a receipt.
  const hidden = { receipt_show_cashier: 0, receipt_show_table: 0, receipt_show_order_number: 0 };
  // Cash is given on purpose: it would bring up the lines about payment if the bill were taken for
  // a receipt.
  const seated = { order_type: 'dine_in', table_id: 'm', cash_tendered: 100_000 } as const;
  const bill = receipt(seated, [rice], hidden, { tagihan: true });
  for (const line of ['TAGIHAN', 'No: T1-20261223-0042', 'Dilayani: Ani', 'Meja: 5', 'BELUM LUNAS']) {
    expect(bill).toContain(line);
  }
  expect(bill).not.toMatch(/Bayar:|Diterima|Kasir:/);
  expect(receipt(seated, [rice], hidden)).not.toMatch(/No:|Kasir:|Meja:/);
});

// A refund is told by its time, although the status is still 'paid', and an open order becomes a
// bill without the `tagihan` option.
test.each([
  ['DIBATALKAN', { status: 'cancelled' }],
  ['VOID', { status: 'voided' }],
  ['REFUND', { status: 'paid', refunded_at: '2026-12-23T03:00:00Z' }],
  ['TAGIHAN', { status: 'open' }],
] as const)('"%s" is no receipt, at its head and its foot', (title, changes) => {
  const text = receipt({ cash_tendered: 100_000, ...changes });
  expect(text).toMatch(new RegExp(`=\\n *${title}\\n *BUKAN BUKTI PEMBAYARAN\\n`));
  // Looks behind the first "TOTAL", so the title at the head can't satisfy the check for the foot.
  expect(text.split('TOTAL')[1]).toContain(title === 'TAGIHAN' ? 'BELUM LUNAS' : title);
  expect(text).not.toMatch(/NOTA PEMBAYARAN|Bayar:|Kembalian/);
});

test('a receipt says what was given back of it', () => {
  // The order's 100.000 less these 10.000 gives the 90.000 expected below, and the slip stays a
  // receipt with its payment line.
  const retur = [{ name: 'Es Teh', satuan: null, quantity: 2, amount: 10_000 }];
  const text = receipt({ status: 'paid', retur });
  expect(text).toMatch(/DIKEMBALIKAN\n2x Es Teh +-Rp 10\.000\nTotal setelah retur +Rp 90\.000\n/);
  expect(text).toContain('Bayar: Tunai');
});

test('no line is wider than the paper, whatever people have typed', () => {
  // Mixes accents, an emoji and Arabic script with a word of 99 letters, longer than a line on
  // either paper, so both the replacing of letters and the cutting of words are put to work.
  const typed = `${'Kafé 😀 قهوة '.repeat(9)}${'w'.repeat(99)}`;
  const texts = { receipt_business_name: typed, receipt_footer: typed, address: typed };
  for (const receipt_template of RECEIPT_TEMPLATES) {
    for (const [widthMm, width] of [
      [58, 32],
      [80, 48],
    ] as const) {
      const dish = { ...rice, name: typed, notes: typed, discount_amount: 1 };
      const text = receipt({ customer_name: typed }, [dish], { ...texts, receipt_template }, { widthMm });
      // Equal, not just at most: a layout that kept to 32 columns on 80 mm paper would fail as
      // well.
      expect(Math.max(...text.split('\n').map(({ length }) => length))).toBe(width);
    }
  }
});

function receipt(
  changes: Partial<ReceiptOrder>,
  items: readonly ReceiptItem[] = [rice],
  look: Partial<Tables['outlets']> = {},
  options: Partial<ReceiptOptions> = {},
): string {
  const about = { widthMm: 58, cashierName: 'Ani', tableNumber: '5', ...options } as const;
  return buildReceiptText({ ...order, ...changes }, items, { ...outlet, ...look }, about).textContent;
}

/** Between the rule above the dishes and the one below them. */
function itemsOn(text: string): string[] {
  // The rule is 32 hyphens long, so this suits 58 mm receipts only. The last `slice` drops the
  // empty text behind the final line break, which makes a receipt without dishes give an empty
  // list.
  return text
    .split(`${'-'.repeat(32)}\n`)
    .at(-2)!
    .split('\n')
    .slice(0, -1);
}

function item(name: string, quantity: number, unit_price: number): ReceiptItem {
  return { name, quantity, unit_price, subtotal: quantity * unit_price };
}

function part(place: number, metode: 'cash' | 'qris', jumlah: number): PaymentPart {
  const share = { bagian_ke: place, bagian_dari: 2, payment_method_id: null, bukti: null };
  return { id: `${place}`, urutan: place, metode, jumlah, diterima: 0, kembalian: 0, ...share };
}
