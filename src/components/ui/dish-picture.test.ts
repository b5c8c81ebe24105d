import { expect, test } from 'vitest';
import { placesWithSameLetters } from './dish-picture';

test('letters stand on plates only where no other dish nearby has the same', () => {
  const far = Array.from('ABCDEFGHIJKL', (letter) => `Sate ${letter}`);
  const menu = ['Ayam Madu', 'Es Jeruk', 'Ayam Merah', 'Nasi Goreng', 'Mie Goreng', ...far, 'Es Jahe'];
  expect([...placesWithSameLetters(menu)]).toEqual([0, 2]);
});
