import { expect, test } from 'vitest';
import { dishPicture } from './dish-picture';

test('letters on plates tell dishes of a kind apart', () => {
  const menu = [
    'Es Jeruk',
    'Es Jahe',
    'Ayam Bakar Madu',
    'Ayam Goreng Madu',
    'Pudding Karamel',
    'Paket Keluarga',
  ];
  const packages = [
    'Paket Hemat A',
    'Paket Hemat B',
    'Nasi Goreng Ayam Kampung',
    'Nasi Goreng Udang Kampung',
  ];
  const letters = [...menu, ...packages, 'Klepon', 'Q'].map((name) => dishPicture(name).letters);
  expect(letters).toEqual([
    'EJe',
    'EJa',
    'ABM',
    'AGM',
    'PKa',
    'PKe',
    'PHA',
    'PHB',
    'NAK',
    'NUK',
    undefined,
    'Q',
  ]);
});
