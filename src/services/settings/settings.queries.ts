import { queryOptions } from '@tanstack/react-query';
import { readServerConnection } from '@/db/server-connection';

/** Whether the central server owns this tablet's rules. */
export const serverConnectionQuery = queryOptions({
  queryKey: ['perangkat-tersambung'],
  queryFn: readServerConnection,
  staleTime: 60_000,
});
