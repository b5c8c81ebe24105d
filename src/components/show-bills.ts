import { useNavigate } from 'react-router';
import type { BillKind } from '@/lib/order/open-bill';
import { pathOf } from '@/lib/shell/screens';
import { leaveScreen } from './leave-screen';

const STORAGE_KEY = 'open-bill-jenis';

/** Leads to the bills of a kind, or to the table of an order. Open Bill names an order that it doesn't list yet. */
export function useShowBills(): (place: 'denah' | BillKind, orderId?: string) => void {
  const navigate = useNavigate();
  return (place, orderId) =>
    leaveScreen(() => {
      if (place === 'denah') return void navigate(pathOf('floorPlan'), { state: { orderId } });
      rememberBillKind(place);
      void navigate(pathOf('openBills'), { state: { orderId } });
    });
}

/** Which bills Open Bill shows, for as long as the app is open. */
export function rememberBillKind(kind: BillKind): void {
  try {
    sessionStorage.setItem(STORAGE_KEY, kind);
  } catch {
    // The choice then holds for this visit.
  }
}

export function rememberedBillKind(): BillKind {
  try {
    return sessionStorage.getItem(STORAGE_KEY) === 'arena' ? 'arena' : 'kafe';
  } catch {
    return 'kafe';
  }
}
