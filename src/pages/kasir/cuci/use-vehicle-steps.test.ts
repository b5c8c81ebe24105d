import { expect, test } from 'vitest';
import type { CarWashVehicle } from '@/lib/arena/car-wash';
import { noticeNow } from './use-vehicle-steps';

test.each([
  ['was done though its answer was lost', 'dicuci', { failed: false, text: '1 B 1234 XYZ mulai dicuci.' }],
  ['was not done', 'antre', { failed: true, text: 'Coba lagi.' }],
] as const)('a step that %s is told as it is', (_, status, told) => {
  const vehicle = { id: 'mobil', nomor: 1, plat: 'B1234XYZ', status } as CarWashVehicle;
  const notice = { vehicleId: 'mobil', failed: true, text: 'Coba lagi.', step: 'mulai' } as const;
  expect(noticeNow(notice, [vehicle])).toMatchObject(told);
});
