import { queryOptions } from '@tanstack/react-query';
import { readServerConnection } from '@/services/central/server-connection';
import { getStaff, listStaff } from './staff.service';

export const staffListQuery = (outletId: string, withInactive: boolean) =>
  queryOptions({
    queryKey: ['staff', outletId, withInactive],
    queryFn: () => listStaff(withInactive),
  });

export const staffDetailQuery = (id: string) =>
  queryOptions({
    queryKey: ['staff-detail', id],
    queryFn: () => getStaff(id),
  });

/** Whether the tablet belongs to a business on the central server, where some accounts are managed. */
export const serverConnectedQuery = queryOptions({
  queryKey: ['server-connected'],
  queryFn: async () => (await readServerConnection()).tersambung,
});
