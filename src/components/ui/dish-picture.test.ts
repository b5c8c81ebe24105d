import { expect, test } from 'vitest';
import { dishPicture } from './dish-picture';

test.each([
  ['Es Jeruk', 'EJr', 'Es Jahe', 'EJh'],
  ['Pudding Karamel', 'PKr', 'Paket Keluarga', 'PKl'],
  ['Ayam Bakar Madu', 'ABM', 'Ayam Goreng Madu', 'AGM'],
  ['Nasi Goreng Ayam Kampung', 'NAK', 'Nasi Goreng Udang Kampung', 'NUK'],
  ['Air Es', 'AEs', 'Q', 'Q'],
])('letters tell plates apart: %s is %s, %s is %s', (one, its, other, others) => {
  expect([dishPicture(one).letters, dishPicture(other).letters]).toEqual([its, others]);
});
