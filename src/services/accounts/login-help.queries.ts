import { queryOptions } from '@tanstack/react-query';
import { awaitsItsPeople } from './login-help.service';

/** Whether the first download of a connected tablet is still to bring those who may come in. */
export const awaitedPeopleQuery = queryOptions({
  queryKey: ['awaited-people'],
  queryFn: awaitsItsPeople,
});
