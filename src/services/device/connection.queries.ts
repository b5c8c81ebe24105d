import { queryOptions } from '@tanstack/react-query';
import { getFirst } from '@/db/background';
import { bacaDiambilAlih } from '@/services/accounts/akun-bawaan.service';
import { getStatusPerangkat } from './perangkat.service';
import { countRemainingSampleRows } from './sample-cleanup';

export const deviceStatusQuery = queryOptions({
  queryKey: ['status-perangkat'],
  queryFn: async () => ({
    ...(await getStatusPerangkat()),
    /** Of the dashboard's account that the tablet's owner now uses. */
    ownerEmail: (await bacaDiambilAlih())?.email ?? null,
  }),
});

/** Looking for samples goes through half the database: only when its screen opens, and when whoever cleans up says so. */
export const remainingSamplesQuery = queryOptions({
  queryKey: ['sisa-data-contoh'],
  queryFn: async () => (await countRemainingSampleRows()).total,
  staleTime: 0,
});

export const deviceDataQuery = (outletId: string) =>
  queryOptions({
    queryKey: ['info-data', outletId],
    queryFn: async () => ({
      unsent: await countPendingTransactions(outletId),
      photos: await countStoredMenuImages(),
    }),
  });

async function countPendingTransactions(outletId: string): Promise<number> {
  const row = await getFirst<{ n: number }>(
    `SELECT (SELECT COUNT(*) FROM orders WHERE is_dirty = 1 AND outlet_id = ?1)
       + (SELECT COUNT(*) FROM shifts WHERE is_dirty = 1 AND outlet_id = ?1)
       + (SELECT COUNT(*) FROM stock_mutations WHERE is_dirty = 1) AS n`,
    [outletId],
  );
  return row?.n ?? 0;
}

async function countStoredMenuImages(): Promise<number> {
  const row = await getFirst<{ n: number }>(
    "SELECT COUNT(*) AS n FROM menu_images WHERE COALESCE(local_path, '') <> ''",
  );
  return row?.n ?? 0;
}
