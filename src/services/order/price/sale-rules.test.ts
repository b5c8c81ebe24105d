/*
 * Runs the checks on price level, delivery partner and fractional quantity against a database that
 * is opened anew for each test. A case writes its rows first, then reads them into facts through
 * factsOf or readMenu, and only then calls the rule, which works on those facts and a request
 * without querying. Two tests go further and pass a sale through saving, so that the rules meet an
 * approval or a stored bill as they occur in use. The nested setups use the counter and the levels
 * of the outer one, so that one has to run before them.
 */
import type { OrderType } from '@/lib/order/order-values';
import { beforeEach, describe, expect, test } from 'vitest';
import { query, run, runBatch } from '@/db/database';
import type { Tables } from '@/db/rows';
import { insertRow } from '@/db/statements';
import type { CartLine } from '@/lib/order/cart-line';
import { nowIso } from '@/lib/time';
import { addAccount, approvalBy } from '#test/accounts';
import { openTestDatabase } from '#test/database';
import { cartOf, cashSale, openCounter, type Counter } from '#test/sale';
import { readMenu } from '@/services/order/ground/menu-facts';
import { resumeOrderToCart } from '@/services/order/bill/resume-order';
import { readSale, type SaleFacts, type SaleSubject } from '@/services/order/ground/sale-facts';
import { findUnchangedSavedLines, readStoredBill } from '@/services/order/ground/stored-bill';
import { saveOrder } from '@/services/order/pay/save-paid';
import { saveOrderOpen } from '@/services/order/bill/keep-bill';
import {
  assertDeliveryPartnerRules,
  periksaLevelHargaNota,
  periksaPecahanKeranjang,
  type DeliveryPartnerRequest,
} from './sale-rules';

let counter: Counter;
beforeEach(async () => {
  await openTestDatabase({ sample: true });
  counter = await openCounter();
  // The sample's own levels must go, so that "biasa" is the one default and the cases depend on no
  // other level.
  await run('DELETE FROM price_levels');
  // Columns that a level does not name keep the defaults of the table. "mati" and "cabang" are
  // there to be left out of the facts: the rule refuses them because it finds no such level for
  // this outlet.
  const level = (id: string, changes: Partial<Tables['price_levels']> = {}) =>
    insertRow('price_levels', { id, name: `Harga ${id}`, ...changes });
  await runBatch([
    insertRow('outlets', { id: 'cabang', name: 'Cabang' }),
    level('biasa', { is_default: 1 }),
    level('grosir'),
    level('anggota', { khusus_member: 1 }),
    level('mati', { is_active: 0 }),
    level('cabang', { outlet_id: 'cabang' }),
  ]);
  // The manager has no single rights at all, so his approval counts through his role. The cashier
  // may take payment, which is not enough to choose a level.
  await addAccount({ id: 'kasir', role: 'cashier', rights: ['can_settle_payment'] });
  await addAccount({ id: 'manajer', role: 'manager', rights: [] });
});

// The third column of the table says how a case ends: a string is part of the error, null means
// allowed with nothing to record, and an object is part of the record that comes back.
describe('a price level', () => {
  const member = (jenis: 'loyalty' | 'arena') => ({ jenis, id: 'ratna', nama: 'Ratna' });
  const needsApproval = 'Level harga selain level bawaan butuh persetujuan manager atau owner.';
  // The partner carries the level "grosir". That is what lets a cashier use it on his delivery
  // order without approval, while the same level on a takeaway order needs a manager.
  beforeEach(() =>
    runBatch([
      insertRow('loyalty_members', {
        id: 'ratna',
        name: 'Ratna',
        phone: '0812',
        joined_at: nowIso(),
        outlet_id: counter.outlet.id,
      }),
      insertRow('delivery_partners', {
        id: 'kurir',
        name: 'Kurir',
        outlet_id: counter.outlet.id,
        price_level_id: 'grosir',
      }),
    ]),
  );

  test.each([
    ['that everybody pays', { priceLevelId: 'biasa' }, null],
    ['of wholesale, by a cashier alone', { priceLevelId: 'grosir' }, needsApproval],
    ['none at all, by a cashier alone', {}, needsApproval],
    [
      'of wholesale, approved by a cashier',
      { priceLevelId: 'grosir', approvedBy: approvalBy('kasir') },
      'harus manager',
    ],
    [
      'none at all, approved',
      { approvedBy: approvalBy('manajer') },
      { nama: 'Harga dasar', approvedBy: 'manajer' },
    ],
    ['of wholesale, by a manager', { priceLevelId: 'grosir', userId: 'manajer' }, { nama: 'Harga grosir' }],
    [
      'of the partner who delivers',
      { priceLevelId: 'grosir', orderType: 'delivery' as OrderType, partnerId: 'kurir' },
      null,
    ],
    [
      'of members, for a member',
      { priceLevelId: 'anggota', member: member('loyalty') },
      { member: member('loyalty') },
    ],
    ['of members, for nobody', { priceLevelId: 'anggota' }, needsApproval],
    ['that is switched off', { priceLevelId: 'mati' }, 'sudah tidak aktif atau bukan milik outlet ini'],
    ['of another outlet', { priceLevelId: 'cabang' }, 'sudah tidak aktif atau bukan milik outlet ini'],
  ])('%s', async (_, changes, expected) => {
    // A takeaway sale by a cashier with no level, member, partner or approval. The case that
    // changes nothing therefore shows that selling at the base price also needs approval when the
    // outlet has a default level.
    const request = {
      priceLevelId: null,
      outletId: counter.outlet.id,
      userId: 'kasir',
      approvedBy: null,
      member: null,
      partnerId: null,
      orderType: 'takeaway' as const,
      ...changes,
    };
    // Both accounts are loaded for each case, because the rule looks up the seller and the
    // approver in the same facts.
    const facts = await factsOf({ people: ['kasir', 'manajer'], partners: ['kurir'], members: ['ratna'] });
    // Kept as a function so that expect can catch the error. Calling the rule here directly would
    // fail the test before the comparison.
    const check = () => periksaLevelHargaNota(facts, request);
    if (typeof expected === 'string') expect(check).toThrow(expected);
    else if (expected === null) expect(check()).toBeNull();
    else expect(check()).toMatchObject(expected);
  });

  // An inactive member no longer unlocks the member level, so the cashier is back to needing a
  // manager although the sale still names the member.
  test('for a member who has left needs approval again, and is written down', async () => {
    await run('UPDATE loyalty_members SET is_active = 0');
    const sale = cashSale(counter, await cartOf(1), {
      priceLevelId: 'anggota',
      memberHarga: member('loyalty'),
      userId: 'kasir',
    });
    await expect(saveOrder(sale)).rejects.toThrow(needsApproval);
    const approved = { ...sale, priceLevelApprovedBy: approvalBy('manajer') };
    await saveOrder(approved);
    // The approved sale is saved twice, once as paid and once as an open bill. That gives the two
    // audit entries expected below, and it also shows that the refused attempt before them left
    // none.
    await saveOrderOpen({ ...approved, deliveryPartnerId: null });
    const entries = await query<Tables['audit_log']>("SELECT * FROM audit_log WHERE action = 'price_level'");
    expect(entries).toHaveLength(2);
    for (const entry of entries) {
      expect(entry).toMatchObject({ approved_by: 'manajer', user_id: 'kasir', shift_id: counter.shiftId });
      // The detail column holds JSON as text and has to be parsed before its fields can be
      // compared.
      expect(JSON.parse(entry.detail!)).toMatchObject({ levelId: 'anggota', level: 'Harga anggota' });
    }
  });
});

describe('a delivery partner', () => {
  // "Kurir" has a level and a payment method of his own and "Ojek" has neither. The cases need
  // both kinds, since replacing a partner is refused or allowed by the price that the bill already
  // carries.
  beforeEach(() =>
    runBatch([
      ...['qris-kurir', 'qris-lain'].map((id) =>
        insertRow('payment_methods', { id, name: id, settlement_type: 'qris', is_active: 1 }),
      ),
      ...['Kurir', 'Ojek'].map((name) =>
        insertRow('delivery_partners', {
          id: name,
          name,
          outlet_id: counter.outlet.id,
          price_level_id: name === 'Kurir' ? 'grosir' : null,
          payment_method_id: name === 'Kurir' ? 'qris-kurir' : null,
        }),
      ),
    ]),
  );

  const kurir = { partnerId: 'Kurir', priceLevelId: 'grosir', paymentMethodId: 'qris-kurir' };
  // An empty refusal means that the request must pass. "Ojek" can take over a bill of "Kurir" at
  // "biasa", but not at "grosir", because the lines were then priced for the partner who leaves.
  test.each<[string, Partial<DeliveryPartnerRequest>, string]>([
    ['with his level and method', kurir, ''],
    ['on a takeaway order', { ...kurir, orderType: 'takeaway' }, 'hanya untuk pesanan delivery'],
    ['after the lines were priced', { ...kurir, priceLevelId: 'biasa' }, 'Pilih mitranya sebelum memasukkan'],
    [
      'paid otherwise',
      { ...kurir, paymentMethodId: 'qris-lain' },
      'Pesanan Kurir dibayar lewat metode Kurir',
    ],
    ['paid later', { ...kurir, paymentMethodId: null, atPayment: false }, ''],
    [
      'in place of one with a price of his own',
      { partnerId: 'Ojek', savedPartnerId: 'Kurir', priceLevelId: 'grosir' },
      'tidak bisa diganti',
    ],
    [
      'in place of one at the usual price',
      { partnerId: 'Ojek', savedPartnerId: 'Kurir', priceLevelId: 'biasa' },
      '',
    ],
    ['who is unknown', { partnerId: 'Siapa' }, 'tidak ditemukan atau sudah nonaktif'],
  ])('%s', async (_, changes, refusal) => {
    const request = {
      outletId: counter.outlet.id,
      orderType: 'delivery' as const,
      priceLevelId: 'biasa',
      partnerId: null,
      atPayment: true,
      ...changes,
    };
    // "Siapa" is asked for although no row has that id, so the facts simply lack him and the rule
    // reports him as not found.
    const facts = await factsOf({ partners: ['Kurir', 'Ojek', 'Siapa'] });
    const check = () => assertDeliveryPartnerRules(facts, request);
    if (refusal) expect(check).toThrow(refusal);
    else expect(check).not.toThrow();
  });

  // The same inactive partner is refused on a new bill and accepted once savedPartnerId names him.
  // The facts must therefore keep partners that are switched off, and leave it to the rule to
  // judge them.
  test('who was switched off still takes the bill that was saved with him', async () => {
    await run('UPDATE delivery_partners SET is_active = 0');
    const bill = { outletId: counter.outlet.id, orderType: 'delivery' as const, ...kurir, atPayment: true };
    const facts = await factsOf({ partners: ['Kurir'] });
    expect(() => assertDeliveryPartnerRules(facts, bill)).toThrow('sudah nonaktif');
    expect(() => assertDeliveryPartnerRules(facts, { ...bill, savedPartnerId: 'Kurir' })).not.toThrow();
  });
});

describe('a quantity', () => {
  // The second column is the SET part of an UPDATE and the third is laid over a cart line. Half a
  // gram is written as 0.0005 kg, which has four decimals and so breaks the limit of three.
  test.each([
    ['half a kilogram', 'jual_pecahan = 1', { quantity: 0.5, satuan: 'kg' }, ''],
    ['half a piece', 'jual_pecahan = 1', { quantity: 0.5 }, 'tidak sah. Paling banyak 3 angka'],
    [
      'half a gram',
      'jual_pecahan = 1',
      { quantity: 0.0005, satuan: 'kg' },
      'tidak sah. Paling banyak 3 angka',
    ],
    ['half a bucket', 'jual_pecahan = 1', { quantity: 0.5, satuan: 'ember' }, 'Satuan'],
    ['half a kilogram of pieces', 'jual_pecahan = 0', { quantity: 0.5, satuan: 'kg' }, 'dijual per buah'],
    ['half a bundle', 'jual_pecahan = 1, is_bundle = 1', { quantity: 0.5, satuan: 'kg' }, 'dijual per paket'],
  ])('of %s', async (_, item, line, refusal) => {
    const cart = [{ ...(await cartOf(1))[0]!, ...line }];
    for (const table of ['item_variants', 'item_modifiers', 'menu_item_components']) {
      await run(`DELETE FROM ${table}`);
    }
    // There is no WHERE, so whichever item the cart holds gets these values. The menu must be read
    // after this.
    await run(`UPDATE menu_items SET ${item}`);
    const menu = await readMenu(query, cart, null);
    if (refusal) expect(() => periksaPecahanKeranjang(cart, menu)).toThrow(refusal);
    else expect(() => periksaPecahanKeranjang(cart, menu)).not.toThrow();
  });

  // The item has to be sold by weight while the bill is saved and by the piece when it is checked,
  // hence the switch between saving and resuming. The stored 1.5 kg passes as unchanged. Changing
  // it to 2 is refused although 2 is a whole number, because the comparison with the saved
  // quantity comes before the test for whole numbers.
  test('that was weighed before its item went by the piece can be paid or dropped, not changed', async () => {
    await run('UPDATE menu_items SET jual_pecahan = 1');
    const weighed: CartLine = { ...(await cartOf(1))[0]!, quantity: 1.5, satuan: 'kg' };
    const { payment: _, ...bill } = cashSale(counter, [weighed], { priceLevelId: 'biasa' });
    const { orderId } = await saveOrderOpen({ ...bill, deliveryPartnerId: null });
    await run('UPDATE menu_items SET jual_pecahan = 0');
    const [stored] = (await resumeOrderToCart(orderId)).items;
    const menu = await readMenu(query, [stored!], null);
    const saved = await readStoredBill(query, orderId);
    // The unchanged lines are worked out again for each line given, so the altered line does not
    // inherit the exemption of the stored one.
    const check = (line: CartLine) =>
      periksaPecahanKeranjang([line], menu, findUnchangedSavedLines([line], saved));
    expect(() => check(stored!)).not.toThrow();
    expect(() => check({ ...stored!, quantity: 2 })).toThrow(
      'kini dijual per buah. Barisnya hanya bisa dihapus, beratnya tidak bisa diubah.',
    );
  });
});

/**
 * Fills in an empty sale, so that a test names only the people, partners or members it is about.
 * Levels need no naming: they come with the outlet, even though priceLevelId stays null here.
 */
function factsOf(concerned: Partial<SaleSubject>): Promise<SaleFacts> {
  const sale = { items: [], orderDiscount: null, priceLevelId: null, people: [] };
  return readSale(query, { ...sale, outletId: counter.outlet.id, ...concerned });
}
