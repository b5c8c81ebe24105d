import { expect, test } from 'vitest';
import { readPayload, readRows, writePayload, type Payload, type PayloadRow } from './payload';

const HEAD = { version: '1.0', createdAt: 'é"\\', outletId: '}],[{', usaha: null };

test('a backup’s text is read the same, wherever its pieces end', async () => {
  const tables = {
    orders: [{ id: 'a', notes: '},{"\\' }, { id: 'é]' }],
    shifts: [],
    customers: [{ id: 'b' }],
  };
  const text = textOf(tables);
  expect(JSON.parse(Buffer.from(text).toString())).toEqual({ ...HEAD, tables });
  for (let end = 0; end <= text.length; end += 1) {
    const payload = await readPayload([text.subarray(0, end), text.subarray(end)]);
    expect(payload).toMatchObject({ ...HEAD, size: text.length });
    for (const [name, rows] of Object.entries(tables))
      expect(await rowsOf(text, payload, name)).toEqual(rows);
  }
});

test('rows that are longer than a piece come whole', async () => {
  const notes = 'x'.repeat(300_000);
  const orders = [{ id: 'a', notes }, { id: 'b', notes }, { id: 'c' }];
  const text = textOf({ orders });
  expect(await rowsOf(text, await readPayload([text]), 'orders')).toEqual(orders);
});

function textOf(tables: Record<string, PayloadRow[]>): Uint8Array<ArrayBuffer> {
  const bytesOf = (row: PayloadRow) => new TextEncoder().encode(JSON.stringify(row));
  const written = Object.entries(tables).map(([name, rows]) => [name, rows.map(bytesOf)] as const);
  return new Uint8Array(Buffer.concat([...writePayload(HEAD, written)]));
}

async function rowsOf(text: Uint8Array<ArrayBuffer>, payload: Payload, table: string): Promise<PayloadRow[]> {
  const found: PayloadRow[] = [];
  for (let from: number | null | undefined; from !== null;) {
    const read = async (start: number, end: number) => text.subarray(start, end);
    const { rows, next } = await readRows(read, payload.tables!.get(table)!, from ?? null);
    found.push(...rows);
    from = next;
  }
  return found;
}
