import { keepPreviousData, queryOptions } from '@tanstack/react-query';
import { listOpenDrawers } from '@/services/cash/open-drawers.service';
import { listOrderHistory, readOrderDetail, type HistoryFilter } from './order-history';

/** Begins every key here: whoever changes an order that is no open bill invalidates it. */
export const ORDER_HISTORY_KEY = ['order-history'] as const;

export const orderHistoryQuery = (filter: HistoryFilter) =>
  queryOptions({
    queryKey: [...ORDER_HISTORY_KEY, filter],
    queryFn: () => listOrderHistory(filter),
    staleTime: 0,
    // The list stays while the next letter of a search is looked up.
    placeholderData: keepPreviousData,
  });

export const orderDetailQuery = (orderId: string) =>
  queryOptions({
    queryKey: [...ORDER_HISTORY_KEY, 'isi', orderId],
    queryFn: () => readOrderDetail(orderId),
    staleTime: 0,
  });

export const openDrawersQuery = (outletId: string) =>
  queryOptions({
    queryKey: ['laci-terbuka', outletId],
    queryFn: () => listOpenDrawers(outletId),
    refetchInterval: 60_000,
    staleTime: 0,
  });
