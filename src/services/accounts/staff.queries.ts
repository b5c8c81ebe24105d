import { queryOptions } from '@tanstack/react-query';
import { readServerConnection } from '@/services/central/server-connection';
import { getStaff, listStaff } from './staff.service';

/** Begins the key of every list of staff: invalidate it after any change. */
export const STAFF_KEY = ['staff'] as const;

// People also change their own accounts elsewhere, so both are read anew whenever a screen opens.
export const staffListQuery = (outletId: string, withInactive: boolean) =>
  queryOptions({
    queryKey: [...STAFF_KEY, outletId, withInactive],
    queryFn: () => listStaff(withInactive),
    staleTime: 0,
  });

export const staffDetailQuery = (id: string) =>
  queryOptions({ queryKey: ['staff-detail', id], queryFn: () => getStaff(id), staleTime: 0 });

/** Whether the tablet belongs to a business on the central server, where some accounts are managed. */
export const serverConnectedQuery = queryOptions({
  queryKey: ['server-connected'],
  queryFn: async () => (await readServerConnection()).tersambung,
  staleTime: 0,
});
