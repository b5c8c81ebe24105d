import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { isActiveDpPreOrder } from '@/lib/floor/pre-order';
import { dpPreOrdersQuery } from '@/services/floor/pre-orders';
import { useAppStore } from '@/stores/app.store';

/** Orders with a deposit: those still to be fetched, the next one first, or those that are over, the last one first. */
export function useDepositOrders() {
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  const orders = useQuery(dpPreOrdersQuery({ outletId }));
  const [view, setView] = useState<'aktif' | 'riwayat'>('aktif');
  const isActive = view === 'aktif';
  const listed = orders.data?.filter((order) => isActiveDpPreOrder(order) === isActive);
  return { orders, view, setView, listed: isActive ? listed : listed?.toReversed() };
}
