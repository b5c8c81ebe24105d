import { queryOptions } from '@tanstack/react-query';
import { isDrawerConnected } from './cash-drawer.service';

/** Whether this tablet opens a drawer. */
export const drawerConnectedQuery = queryOptions({
  queryKey: ['laci-perangkat'],
  queryFn: isDrawerConnected,
});
