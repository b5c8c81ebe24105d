import { keepPreviousData, queryOptions } from '@tanstack/react-query';
import { listOrderHistory, readOrderDetail, type HistoryFilter } from './order-history';

export const orderHistoryQuery = (filter: HistoryFilter) =>
  queryOptions({
    queryKey: ['order-history', filter],
    queryFn: () => listOrderHistory(filter),
    // The list stays while the next letter of a search is looked up.
    placeholderData: keepPreviousData,
  });

export const orderDetailQuery = (orderId: string) =>
  queryOptions({
    queryKey: ['order-detail', orderId],
    queryFn: () => readOrderDetail(orderId),
  });
