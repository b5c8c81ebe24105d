import { vi } from 'vitest';
import { ALAMAT_SERVER_BAWAAN } from '@/lib/web/alamat-server';
import { startCentralServer, type CentralServer } from './server';

const realFetch = globalThis.fetch;

/** Starts the stand-in behind the one address that the app may talk to. */
export async function reachCentralServer(): Promise<CentralServer> {
  const server = await startCentralServer();
  vi.stubGlobal('fetch', (url: string, request?: RequestInit) =>
    realFetch(url.replace(ALAMAT_SERVER_BAWAAN, server.url), request),
  );
  return server;
}
