import { alamatServerSah } from './server-address';
import { outletOfDeviceToken } from './device-business';
import { readOutletResetCounter } from './reset-counter';
import { query, type Query } from '@/db/database';
import { readSetting, readSettings } from '@/db/settings';

export interface ServerConnection {
  tersambung: boolean;
  serverUrl: string;
  outletId: string;
}

/** Whether the tablet belongs to a business on the central server. */
export async function readServerConnection(): Promise<ServerConnection> {
  const stored = await readSettings(['sync_server_ready', 'server_url', 'outlet_id']);
  const serverUrl = stored.server_url ?? '';
  const outletId = stored.outlet_id ?? '';
  return {
    tersambung: stored.sync_server_ready === '1' && Boolean(serverUrl && outletId),
    serverUrl,
    outletId,
  };
}

/** Empty on a tablet that isn't registered. */
export async function getTokenPerangkat(read: Query = query): Promise<string> {
  return (await readSetting('device_token', read)) ?? '';
}

/** Registered, and not switched to offline by its people. */
export async function syncTersambung(): Promise<boolean> {
  const { sync_server_ready: ready, mode } = await readSettings(['sync_server_ready', 'mode']);
  return ready === '1' && mode !== 'offline';
}

/** Where and as whom to ask the server; forced also while the tablet works offline by choice. */
export async function sambunganPusat(
  forced = false,
): Promise<{ base: string; tokenPerangkat: string } | null> {
  const allowed = forced ? (await readSetting('sync_server_ready')) === '1' : await syncTersambung();
  if (!allowed) return null;
  const [base, tokenPerangkat] = await Promise.all([alamatServerSah(), getTokenPerangkat()]);
  return base && tokenPerangkat ? { base, tokenPerangkat } : null;
}

/** How often the outlet's data was emptied, as this tablet knows it: the server refuses older news. */
export async function headerKosongKe(read: Query = query): Promise<Record<string, string>> {
  const outletId =
    outletOfDeviceToken(await getTokenPerangkat(read)) ?? (await readSetting('outlet_id', read));
  const count = outletId ? await readOutletResetCounter(outletId, read) : null;
  return count === null ? {} : { 'X-Kosong-Ke': String(count) };
}
