import { expect, test } from 'vitest';
import type { CarWashVehicle } from '@/lib/arena/car-wash';
import { noticeNow } from './use-vehicle-steps';

test.each([
  [
    'was done though its answer was lost',
    { status: 'dicuci', pencuci_id: 'agus' },
    { failed: false, text: '1 B 1234 XYZ mulai dicuci.' },
  ],
  [
    'another tablet has done with its own washer',
    { status: 'dicuci', pencuci_id: 'dedi', pencuci_nama: 'Dedi' },
    { failed: true, text: '1 B 1234 XYZ sudah mulai dicuci oleh Dedi.' },
  ],
  [
    'was done, and the next one after it',
    { status: 'selesai', pencuci_id: 'agus' },
    { failed: false, text: '1 B 1234 XYZ mulai dicuci.' },
  ],
  ['was not done', { status: 'antre' }, { failed: true, text: 'Coba lagi.' }],
] as const)('a step that %s is told as it is', (_, now, told) => {
  const vehicle = { id: 'mobil', nomor: 1, plat: 'B1234XYZ', ...now } as CarWashVehicle;
  const notice = {
    vehicleId: 'mobil',
    failed: true,
    text: 'Coba lagi.',
    step: 'mulai',
    washerId: 'agus',
  } as const;
  expect(noticeNow(notice, [vehicle])).toMatchObject(told);
});
