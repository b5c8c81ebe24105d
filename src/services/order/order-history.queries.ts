/*
 * Defines the queries for the order history list and for the detail of one order. The whole filter
 * is part of the list's key, so each distinct filter is cached as a result of its own.
 */
import { keepPreviousData, queryOptions } from '@tanstack/react-query';
import { listOrderHistory, readOrderDetail, type HistoryFilter } from './order-history';

export const orderHistoryQuery = (filter: HistoryFilter) =>
  queryOptions({
    queryKey: ['order-history', filter],
    queryFn: () => listOrderHistory(filter),
    meta: { reads: ['orders', 'refunds', 'shifts', 'users', 'dining_tables', 'laci_terbuka_pusat'] },
    // The list stays while the next letter of a search is looked up.
    placeholderData: keepPreviousData,
  });

/**
 * Has no placeholder, unlike the list, so the detail of the previous order isn't shown under a new
 * id.
 */
export const orderDetailQuery = (orderId: string) =>
  queryOptions({
    queryKey: ['order-detail', orderId],
    queryFn: () => readOrderDetail(orderId),
    meta: {
      reads: [
        'orders',
        'order_items',
        'refunds',
        'refund_items',
        'order_payments',
        'order_item_modifiers',
        'order_item_components',
        'order_discounts',
        'audit_log',
        'receivables',
        'shifts',
        'users',
      ],
    },
  });
