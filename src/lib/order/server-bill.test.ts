import { describe, expect, test } from 'vitest';
import { newRelatedId } from '@/lib/derived-id';
import { newId } from '@/lib/uuid';
import {
  billCheckSignature,
  compareServerBill,
  parseServerBillCheck,
  type KnownLines,
  type ServerBill,
} from './server-bill';

const LINE = { id: 'a', nama: 'Es Teh', jumlah: 3, subtotal: 30_000 };
const parse = (answer: unknown) => parseServerBillCheck(answer, 'nota');

describe('the answer of a server, whatever its age', () => {
  const lines = [{ id: 'a', name: 'Es', variant_name: 'Teh', quantity: '3', subtotal: 30_000 }];
  test.each([
    ['plain', { status: 'OPEN', total: 5, barang: [LINE] }],
    ['wrapped', { data: { order: { id: 'nota', status: 'open', total: '5' }, order_items: lines } }],
    ['as tables', { tabel: { orders: [{ id: 'nota', status: 'open', total: 5 }], order_items: lines } }],
  ])('%s', (_, answer) => {
    expect(parse(answer)).toEqual({
      id: 'nota',
      status: 'open',
      total: 5,
      bayarHpSampai: null,
      pembayar: null,
      barang: [{ ...LINE, batal: false }],
    });
  });

  test.each([
    ['no JSON', undefined],
    ['without a status', { barang: [] }],
    ['about another order', { status: 'open', order_id: 'lain' }],
    ['with a line that has no id', { status: 'open', barang: [{ nama: 'Es Teh' }] }],
    ['with lines that are no list', { status: 'open', order_items: { a: LINE } }],
  ])('nothing is read from one %s', (_, answer) => {
    expect(parse(answer)).toBeNull();
  });

  test('who has paid, and that a guest is about to', () => {
    expect(
      parse({ status: 'open', final: 1, pembayaran: { perangkat_ini: 'true', pada: 'x' } }),
    ).toMatchObject({ status: 'paid', pembayar: { jenis: 'perangkat_ini', nama: '', pada: 'x' } });
    expect(parse({ status: 'open', menunggu_bayar_hp: true })?.bayarHpSampai).toBe('ya');
  });
});

describe('what the cashier must hear', () => {
  const known: KnownLines = {
    ids: new Set(['a', 'kurang', 'batal-di-sini']),
    quantities: new Map([
      ['a', 2],
      ['kurang', 1],
    ]),
    takenOff: new Map([['kurang', 2]]),
  };
  const shared = newId();
  const cart = ['a', shared].map((line_id) => ({ line_id, quantity: 2 }));
  const bill = (changes: Partial<ServerBill> = {}) => ({ ...parse({ status: 'open' })!, ...changes });
  const line = (id: string, jumlah: number, batal = false) => ({ ...LINE, id, jumlah, batal });

  test.each([
    ['nothing when all is alike', [line('a', 2)], null],
    ['not what is only here, or more here', [line('a', 1)], null],
    ['not what was called off here', [line('batal-di-sini', 1)], null],
    ['not what was called off there and here', [line('lain', 1, true)], null],
    ["not portions that were taken off here, and the server doesn't know", [line('kurang', 3)], null],
    ['more than those', [line('kurang', 4)], 'berubah:+kurang:1'],
    ['more of a dish', [line('a', 3)], 'berubah:+a:1'],
    ['new dishes, in any order', [line('c', 1), line('b', 2)], 'berubah:+b:2,+c:1'],
    ['a dish called off there', [line('a', 2, true)], 'berubah:-a'],
    [
      'a portion paid there, not that the rest is new',
      [line(shared, 2, true), line(newRelatedId(shared), 1)],
      `berubah:-${shared}`,
    ],
  ])('%s', (_, barang, signature) => {
    expect(billCheckSignature(compareServerBill(bill({ barang }), known, cart))).toBe(signature);
  });

  test('more of a dish costs its share', () => {
    expect(compareServerBill(bill({ barang: [line('a', 3)] }), known, cart)).toMatchObject({
      baru: [{ jumlah: 1, subtotal: 10_000 }],
    });
  });

  test('a bill that is settled comes before everything, and an unknown state decides nothing', () => {
    const result = (changes: Partial<ServerBill>) => compareServerBill(bill(changes), known, cart);
    expect(result({ status: 'void', bayarHpSampai: 'ya' }).jenis).toBe('final');
    expect(result({ bayarHpSampai: '20:00', barang: [line('b', 1)] }).jenis).toBe('menunggu_hp');
    expect(result({ status: 'aneh' })).toEqual({ jenis: 'lewati', sebab: 'tak_terbaca' });
  });
});
