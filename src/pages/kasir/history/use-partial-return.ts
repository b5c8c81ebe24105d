import { formatRupiah } from '@/lib/money/money';
import type { OrderRow } from '@/services/order/ground/order-row';
import { billToApprove } from '@/lib/order/to-approve';
import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { useOrderApproval } from '@/components/use-order-approval';
import { useWithApproval } from '@/components/use-with-approval';
import { messageOf } from '@/lib/message-of';
import type { Approval } from '@/lib/people/approval';
import { formatQtyTimesSign, parseQuantityText } from '@/lib/money/quantity';
import { newId } from '@/lib/uuid';
import { returnLinesFromQuantities, type ReturnLine } from '@/services/order/undo/partial-refund';
import { pratinjauReturSebagian } from '@/services/order/undo/refund-items';
import { useAuthStore } from '@/stores/auth.store';

export interface ConfirmedReturn {
  refundId: string;
  items: ReturnLine[];
  reason: string;
  approverUserId: Approval | null;
  expectedAmount: number;
}

const MIN_REASON = 3;

/** What comes back, why, and who allows it, up to the confirmation. */
export function usePartialReturn(
  order: Pick<OrderRow, 'id' | 'local_order_number'>,
  hideMoney: boolean,
  onConfirm: (confirmed: ConfirmedReturn) => Promise<void>,
) {
  const orderId = order.id;
  const userId = useAuthStore((state) => state.currentUser?.id ?? null);
  // One id for all tries: the money goes back once, however often it is confirmed.
  const [refundId] = useState(newId);
  const [stage, setStage] = useState<'form' | 'confirm' | 'saving'>('form');
  const [quantities, setQuantities] = useState<ReadonlyMap<string, number>>(new Map());
  const [texts, setTexts] = useState<ReadonlyMap<string, string>>(new Map());
  const [reason, setReason] = useState('');
  const [approver, setApprover] = useState<Approval | null>(null);
  const [warning, setWarning] = useState('');
  const approval = useOrderApproval('refund', orderId);
  const { askSuperior, pinPad } = useWithApproval();

  const sold = usePreview(orderId, []);
  const soldItems = sold.data?.items ?? [];
  const unitOf = (id: string) => soldItems.find((item) => item.order_item_id === id)?.satuan ?? null;
  const chosen = returnLinesFromQuantities(quantities, unitOf);
  const priced = usePreview(orderId, chosen);
  const amount = priced.data?.refund.amount ?? null;
  const isByMeasure = chosen.some((line) => unitOf(line.order_item_id) !== null);
  const count = isByMeasure ? chosen.length : chosen.reduce((sum, { quantity }) => sum + quantity, 0);

  const returned = chosen.map((line) => ({
    ...line,
    ...soldItems.find((item) => item.order_item_id === line.order_item_id)!,
    quantity: line.quantity,
  }));

  const missing =
    count === 0
      ? 'Pilih dulu barang yang diretur.'
      : reason.trim().length < MIN_REASON
        ? 'Isi alasan retur, paling sedikit 3 huruf.'
        : null;

  const setQuantity = (id: string, quantity: number) => {
    setWarning('');
    setQuantities(new Map(quantities).set(id, quantity));
  };
  return {
    stage,
    pinPad,
    items: soldItems,
    read: sold,
    /** Until it is known, and after a refusal, nothing can be returned. */
    canRefund: sold.data?.can_refund ?? false,
    blockedReason: sold.data?.blocked_reason ?? null,
    chosen: returned,
    /** Unknown for a moment after each change of the choice. */
    amount,
    /** What of it the guest gets in cash. */
    cash: priced.data?.cash ?? 0,
    countText: `${count} ${isByMeasure ? 'jenis barang' : 'barang'}`,
    quantityOf: (id: string) => quantities.get(id) ?? 0,
    textOf: (id: string) => texts.get(id) ?? '',
    setQuantity,
    typeQuantity: (id: string, text: string) => {
      const parsed = parseQuantityText(text);
      setTexts(new Map(texts).set(id, text));
      setQuantity(id, 'mili' in parsed ? parsed.mili / 1000 : 0);
    },
    reason,
    typeReason: (text: string) => {
      setWarning('');
      setReason(text);
    },
    needsPin: approval.needsPin,
    approver,
    approvesAlone: approver !== null && approver === userId,
    warning: warning || (priced.error ? messageOf(priced.error) : ''),
    missing,
    isReady: missing === null && !priced.isError,
    next: async () => {
      const refused = [...texts.values()].map(refusalOf).find(Boolean);
      if (refused) return setWarning(refused);
      setWarning('');
      try {
        const { needsPin, own } = await approval.ask();
        const given = needsPin
          ? await askSuperior('Masukkan PIN owner atau manajer yang berhak melakukan refund.', {
              right: 'can_refund',
              title: 'Persetujuan Retur Sebagian',
              details: [
                billToApprove(order),
                ...returned.map(
                  ({ name, quantity, satuan }) => [name, formatQtyTimesSign(quantity, satuan)] as const,
                ),
                ...(hideMoney || amount === null ? [] : [['Uang retur', formatRupiah(amount)] as const]),
                ['Alasan', reason.trim()],
              ],
            })
          : own;
        if (needsPin && !given) return;
        setApprover(given);
        setStage('confirm');
      } catch (failure) {
        setWarning(messageOf(failure));
      }
    },
    back: () => {
      setApprover(null);
      setStage('form');
    },
    confirm: async () => {
      setStage('saving');
      setWarning('');
      try {
        await onConfirm({
          refundId,
          items: chosen,
          reason: reason.trim(),
          approverUserId: approver,
          expectedAmount: amount ?? 0,
        });
      } catch (failure) {
        setWarning(messageOf(failure));
        setStage('confirm');
      }
    },
  };
}

/** Keyed by the choice, so that an answer for an older one is never shown for the new. */
function usePreview(orderId: string, lines: readonly ReturnLine[]) {
  return useQuery({
    queryKey: ['pratinjau-retur', orderId, lines],
    queryFn: () => pratinjauReturSebagian(orderId, lines),
    retry: false,
  });
}

function refusalOf(text: string): string {
  const parsed = parseQuantityText(text);
  return text.trim() && 'pesan' in parsed ? parsed.pesan : '';
}
