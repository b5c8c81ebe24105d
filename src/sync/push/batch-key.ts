import type { PushRecord } from './units';

/** The same records give the same key, so that the server recognises a batch whose answer was lost. */
export async function pushIdempotencyKey(outletId: string, batch: readonly PushRecord[]): Promise<string> {
  const texts = batch.map(({ table, data }) => `${table}:${String(data.id)}:${canonicalJson(data)}`);
  const bytes = new TextEncoder().encode(`${outletId}|${texts.sort().join(',')}`);
  const hash = new Uint8Array(await crypto.subtle.digest('SHA-256', bytes));
  return Array.from(hash, (byte) => byte.toString(16).padStart(2, '0')).join('');
}

/** The names also choose and order the members of nested objects: the server reckons it the same way. */
function canonicalJson(data: PushRecord['data']): string {
  return JSON.stringify(data, Object.keys(data).sort());
}
