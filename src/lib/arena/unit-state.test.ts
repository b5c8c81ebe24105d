import { expect, test } from 'vitest';
import type { OpenBillCard } from '@/lib/order/open-bill';
import type { ArenaAnswer, ArenaUnit, QrStartEntry } from './records';
import { leftArenaBills } from './unit-state';

const budi = { arenaSesiId: 'sesi-budi', orderIds: ['sewa-budi'] } as OpenBillCard;
const awaited = { order_id: 'sewa-budi', menit_main: 60, selesai_pada: '', biaya_sewa: 60_000 };
const booked = { unit_id: 'meja-2', jenis: 'mulai', status: 'menunggu', menahan_unit: true };

test.each<[string, Partial<ArenaUnit>, Partial<QrStartEntry>[], boolean]>([
  ['its table still shows it', { menunggu_bayar: awaited }, [], false],
  ['a match is played there', { menunggu_bayar: awaited, laga: {} as ArenaUnit['laga'] }, [], true],
  [
    'the next guest plays there',
    { menunggu_bayar: awaited, sesi: { id: 'lain' } as ArenaUnit['sesi'] },
    [],
    true,
  ],
  ['the next guest has booked it by phone', { menunggu_bayar: awaited }, [booked], true],
  ['the hall knows it no more', {}, [], true],
  ['the game goes on', { sesi: { id: 'sesi-budi' } as ArenaUnit['sesi'] }, [], false],
])('whether the bill of a game is listed by itself: %s', (_, unit, qr, isListed) => {
  const peta = { unit: [{ unit: { id: 'meja-2', nama: 'Meja 2' }, ...unit }] };
  expect(leftArenaBills([budi], { peta, qr } as ArenaAnswer)).toEqual(isListed ? [budi] : []);
});
