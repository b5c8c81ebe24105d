import { queryOptions, useQuery, useQueryClient } from '@tanstack/react-query';
import type { OrderAction } from '@/lib/money/refund-instruction';
import { approvalToUndo } from '@/services/accounts/rights/order-approval';
import { useAuthStore } from '@/stores/auth.store';

const approvalQuery = (action: OrderAction, userId: string, orderId: string) =>
  queryOptions({
    queryKey: ['order-approval', action, userId, orderId],
    queryFn: () => approvalToUndo(action, userId, orderId),
  });

/** Whether undoing the order takes a superior's PIN: told beforehand, and followed at the next step. */
export function useOrderApproval(action: OrderAction, orderId: string) {
  const userId = useAuthStore((state) => state.currentUser?.id ?? '');
  const cache = useQueryClient();
  const query = approvalQuery(action, userId, orderId);
  return {
    needsPin: useQuery(query).data?.needsPin === true,
    ask: () => cache.fetchQuery({ ...query, staleTime: Infinity }),
  };
}
