import { expect, test } from 'vitest';
import { openTestDatabase } from '#test/database';
import { query } from '@/db/database';

test('every kind of value is read as it was stored', async () => {
  await openTestDatabase();
  const long = 'Jalan Melati nomor 12, sebelah warung ☕';
  // The engine's memory grows for it, among the others.
  const photo = '☕'.repeat(3_000_000);
  const values = [
    long.repeat(3),
    photo,
    '',
    'Kopi',
    'é☕',
    long,
    'nol\0di tengah',
    0,
    -7,
    2.5,
    1e15,
    9_007_199_254_740_991,
    null,
  ];
  const [row] = await query(
    `SELECT ${values.map((_, at) => `? AS c${at}`).join(', ')}, x'01ff' AS berkas, 'a' || char(233) AS e`,
    values,
  );
  expect(Object.values(row!)).toEqual([...values, new Uint8Array([1, 255]), 'aé']);
});
