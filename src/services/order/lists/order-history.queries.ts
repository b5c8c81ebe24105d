import { keepPreviousData, queryOptions } from '@tanstack/react-query';
import { listOrderHistory, readOrderDetail, type HistoryFilter } from './order-history';

export const orderHistoryQuery = (filter: HistoryFilter) =>
  queryOptions({
    queryKey: ['order-history', filter],
    queryFn: async () => ({ ...(await listOrderHistory(filter)), filter }),
    // The list stays while the next letter of a search is looked up, and tells for what it was found.
    placeholderData: keepPreviousData,
  });

export const orderDetailQuery = (orderId: string) =>
  queryOptions({
    queryKey: ['order-detail', orderId],
    queryFn: () => readOrderDetail(orderId),
  });
