import { expect, test } from 'vitest';
import type { PlateHistory, VehicleForm } from './car-wash';
import { EMPTY_ENTRY, withHistory, withPlate, type VehicleEntry } from './vehicle-entry';

const HISTORY: PlateHistory = {
  plat: 'B1750TRC',
  jenis: 'suv',
  nama: 'Pak Hendra',
  hp: '0813',
  layanan: ['Wax'],
};
const typed = (form: Partial<VehicleForm>): VehicleEntry => ({
  ...EMPTY_ENTRY,
  form: { ...EMPTY_ENTRY.form, plat: 'B1750TRC', ...form },
});

test.each<[string, Partial<VehicleForm>, Partial<VehicleForm>, Partial<VehicleForm>]>([
  ['a known plate fills what is empty', {}, {}, { jenis: 'suv', nama: 'Pak Hendra', hp: '0813' }],
  ['a typed name stays', {}, { nama: 'Bu Sri' }, { nama: 'Bu Sri', hp: '0813' }],
  ['a kind chosen meanwhile stays', {}, { jenis: 'motor' }, { jenis: 'motor', nama: 'Pak Hendra' }],
  ['an answer for another plate is dropped', {}, { plat: 'B1' }, { jenis: 'mobil', nama: '', hp: '' }],
])('%s', (_case, asked, meanwhile, expected) => {
  const { form } = withHistory(typed({ ...asked, ...meanwhile }), typed(asked).form, HISTORY);
  expect(form).toMatchObject(expected);
});

test('another plate takes along what the first has filled in, and nothing else', () => {
  const entry = typed({ jenis: 'mobil' });
  const filled = withHistory(entry, entry.form, HISTORY);
  const changed = { ...filled, form: { ...filled.form, hp: '0899', layanan: ['wax'] } };
  expect(withPlate(changed, 'B1750TRC')).toEqual(changed);
  const { form, known } = withPlate(changed, 'B1750TRX');
  expect(form).toMatchObject({ plat: 'B1750TRX', jenis: 'mobil', nama: '', hp: '0899', layanan: ['wax'] });
  expect(known).toBeNull();
});
