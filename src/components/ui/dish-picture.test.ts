import { expect, test } from 'vitest';
import { plateLetters } from './dish-picture';

test('letters on plates tell the dishes of a menu apart', () => {
  const menu = [
    'Pudding Karamel',
    'Paket Keluarga',
    'Paket Hemat A',
    'Cuci Mobil',
    'Cuci Motor',
    'Es Jeruk',
    'Q',
  ];
  expect(menu.map(plateLetters(menu))).toEqual(['Pu', 'Ke', 'PA', 'Mb', 'Mt', 'EJ', 'Q']);
});
