import { expect, test } from 'vitest';
import { query, run } from '@/db/database';
import { openTestDatabase } from '#test/database';
import { openCounter } from '#test/sale';
import { resolvePaymentShift } from './payment-shift';
import { readSale } from './sale-facts';

test('a payment goes to the shift that is open at this outlet', async () => {
  await openTestDatabase({ sample: true });
  const { outlet, shiftId } = await openCounter();
  const shiftFor = async (id: string | null, outletId: string, purpose?: 'refund') => {
    const sale = { outletId, shiftId: id, items: [], orderDiscount: null, priceLevelId: null, people: [] };
    return resolvePaymentShift(await readSale(query, sale), id, outletId, purpose);
  };
  expect(await shiftFor(shiftId, outlet.id)).toBe(shiftId);
  await expect(shiftFor(null, outlet.id)).rejects.toThrow('sebelum menerima pembayaran.');
  await expect(shiftFor(null, outlet.id, 'refund')).rejects.toThrow('sebelum melakukan refund.');
  await expect(shiftFor(shiftId, 'lain')).rejects.toThrow('milik outlet lain');
  await run("UPDATE app_settings SET value = '0' WHERE key = 'shift_required'");
  await run("UPDATE shifts SET status = 'closed'");
  expect(await shiftFor(null, outlet.id)).toBeNull();
  await expect(shiftFor(shiftId, outlet.id)).rejects.toThrow('Shift sudah ditutup.');
});
