import { useQuery } from '@tanstack/react-query';
import { useMemo, useState } from 'react';
import { messageOf } from '@/lib/message-of';
import { calculateOrderTotals, cashTenderCheck, type OrderTotals } from '@/lib/order-totals';
import { splitCashTotals, type PaymentPart } from '@/lib/split-payment';
import { newId } from '@/lib/uuid';
import type { CheckoutPayment } from '@/services/order/checkout-checks';
import type { ItemCancellation } from '@/services/order/item-cancellation';
import { useActiveShiftStore } from '@/stores/active-shift.store';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';
import { priceLevelApprover, useCartStore } from '@/stores/cart.store';
import { whileStoringCart } from '@/stores/cart-storing';
import type { ReducedLine } from './CancelSavedItemsDialog';
import { useCartTariff } from './use-cart-totals';

export type PaymentKind = 'cash' | 'qris' | 'edc' | 'transfer' | 'credit';
export type PartWithProof = PaymentPart & { foto: Blob | null };

export interface Debtor {
  /** Of the list of customers; a typed name has none. */
  customerId: string | null;
  name: string;
  phone: string;
  due: string;
}

export interface PaymentInput {
  method: PaymentKind | 'split';
  /** The provider or account, where the outlet tells them apart. */
  namedId?: string | null;
  /** The owner who allowed a sale on account. */
  bonApprovedBy?: string | null;
  proof?: Blob | null;
  parts?: readonly PartWithProof[];
  cancellation?: ItemCancellation;
}

export interface PaidOrder {
  orderId: string;
  warning: string | null;
}

/** The amounts of the checkout, and the payment itself. */
export function useCheckout() {
  const cart = useCartStore();
  const tariff = useCartTariff();
  const outlet = useAppStore((state) => state.outlet);
  const [tendered, setTendered] = useState('');
  const [tip, setTip] = useState('');
  const [fee, setFee] = useState('');
  const user = useAuthStore((state) => state.currentUser);
  const [waiterId, setWaiterId] = useState<string | null>(null);
  // A waiter's own tips can't go to nobody.
  const tippedId = waiterId ?? (user?.role === 'waiter' ? user.id : null);
  const [debtor, setDebtor] = useState<Debtor>({
    customerId: cart.customerId,
    name: cart.customerId ? cart.customerName : '',
    phone: '',
    due: '',
  });
  const [error, setError] = useState('');
  const [reduced, setReduced] = useState<{ lines: readonly ReducedLine[]; input: PaymentInput } | null>(null);

  const { items, orderDiscount, loyaltyDiscountAmount, currentOrderId, reservationId, orderType, tableId } =
    cart;
  const deliveryFee = orderType === 'delivery' ? Number(fee) || 0 : 0;
  const totals = useMemo(() => {
    if (!tariff) return null;
    const goods = calculateOrderTotals(
      items,
      tariff,
      orderDiscount ? [orderDiscount] : [],
      loyaltyDiscountAmount,
    );
    return { ...goods, total: goods.total + deliveryFee };
  }, [tariff, items, orderDiscount, loyaltyDiscountAmount, deliveryFee]);
  /** What the member's discount and points are reckoned on. */
  const memberBase = totals ? Math.max(0, totals.subtotal - totals.discountAmount) : 0;
  const deposit = useQuery({
    queryKey: ['dp-checkout', currentOrderId, outlet?.id, reservationId, orderType, tableId],
    queryFn: async () => {
      if (currentOrderId) {
        const { readOrderDeposit } = await import('@/services/order/money-rules');
        return readOrderDeposit(currentOrderId);
      }
      const { resolveReservationDeposit } = await import('@/services/order/tariff');
      const request = { reservationId, orderType, tableId, outletId: outlet?.id ?? '' };
      return (await resolveReservationDeposit(request)).dp;
    },
    staleTime: 0,
  });
  const money = {
    total: totals?.total ?? 0,
    deposit_amount: deposit.data ?? 0,
    tip_amount: Number(tip) || 0,
  };
  const cash = cashTenderCheck(money, tendered === '' ? Number.NaN : Number(tendered));

  /** Gives the paid order, or null when the cashier must do something first. */
  const pay = async (input: PaymentInput, exactCash?: number): Promise<PaidOrder | null> => {
    let paid: PaidOrder | null = null;
    setError('');
    await whileStoringCart(async () => {
      try {
        paid = await storePayment(input, exactCash);
      } catch (failure) {
        const { PerluPembatalanBarang } = await import('@/services/order/order.service');
        if (failure instanceof PerluPembatalanBarang) setReduced({ lines: failure.barang, input });
        else setError(messageOf(failure));
      }
    });
    return paid;
  };

  const storePayment = async (input: PaymentInput, exactCash?: number): Promise<PaidOrder | null> => {
    if (!outlet || !user || !totals || !deposit.isSuccess) return null;
    const orders = await import('@/services/order/order.service');
    if (currentOrderId && !input.cancellation) {
      const lines = await orders.barangTersimpanYangDikurangi(currentOrderId, items);
      if (lines.length > 0) {
        setReduced({ lines, input });
        return null;
      }
    }
    const received = exactCash ?? (Number(tendered) || 0);
    const payment = await storedPayment(input, received, received - cash.toPay);
    const orderId = currentOrderId ?? newId();
    const shiftId = useActiveShiftStore.getState().activeShift?.id ?? null;
    const common = {
      outletId: outlet.id,
      userId: user.id,
      shiftId,
      items,
      totals: totals satisfies OrderTotals,
      orderDiscount,
      loyaltyDiscountAmount: totals.loyaltyDiscountAmount || null,
      loyaltyMemberId: cart.loyaltyInfo?.member.id ?? null,
      loyalty: cart.loyaltyInfo && {
        pointsBase: Math.max(0, memberBase - totals.loyaltyDiscountAmount),
        isBirthdayClaim: cart.loyaltyInfo.isBirthday,
      },
      tipAmount: money.tip_amount || null,
      paymentMethodId: input.namedId ?? null,
      waiterId: tippedId,
      payment,
      dpLayar: money.deposit_amount,
      customerId: cart.customerId,
      customerName: cart.customerName,
      customerPhone: cart.customerPhone,
      customerAddress: cart.customerAddress,
      notes: cart.notes,
      delivery: orderType === 'delivery' ? { partnerId: cart.deliveryPartnerId, fee: deliveryFee } : null,
      receivable:
        input.method === 'credit'
          ? {
              customerId: debtor.customerId,
              customerName: debtor.name,
              customerPhone: debtor.phone || cart.customerPhone,
              dueDate: debtor.due || null,
              notes: '',
            }
          : null,
    };
    const sale = {
      reservationId,
      orderType,
      tableId,
      priceLevelId: cart.priceLevelId,
      priceLevelApprovedBy: priceLevelApprover(cart, user.id),
      memberHarga: cart.memberHarga,
    };
    const { preparePayment } = await import('@/services/payment/cek-bayar.service');
    // Loaded before the sale is stored: nothing after that may make it look failed.
    const { logBonApproval } = await import('@/services/payment/bon-approval');
    const decision = await preparePayment({
      ...common,
      ...sale,
      items: [...items],
      deliveryFee,
      mitraId: common.delivery?.partnerId ?? null,
      orderId,
      notaLanjutanId: currentOrderId,
    });
    if (decision.keputusan === 'tolak') throw new Error(decision.pesan);
    if (currentOrderId) {
      const { sesuaikanMejaNota } = await import('@/services/tables/tables.service');
      await sesuaikanMejaNota(currentOrderId, orderType, tableId, user.id);
      await orders.promoteOpenOrderToPaid({
        ...common,
        orderId,
        potonganDimuat: cart.potonganDimuat,
        pembatalan: input.cancellation,
      });
    } else {
      await orders.saveOrder({
        ...common,
        ...sale,
        orderId,
        deviceCode: await orders.getDeviceCodeUntukOrder(),
      });
    }
    if (input.method === 'credit' && input.bonApprovedBy) {
      void logBonApproval({
        userId: user.id,
        orderId,
        approvedBy: input.bonApprovedBy,
        pelanggan: debtor.name.trim(),
        jumlah: cash.toPay,
      });
    }
    // TODO(sync): send the sale at once
    // TODO(printing): open the drawer, print for the kitchen, then the receipt
    cart.clearCart();
    return { orderId, warning: decision.keputusan === 'peringatan' ? decision.pesan : null };
  };

  return {
    tariff,
    totals,
    memberBase,
    money,
    cash,
    isDepositKnown: deposit.isSuccess,
    tendered,
    setTendered,
    tip,
    setTip,
    waiterId: tippedId,
    setWaiterId,
    fee,
    setFee,
    debtor,
    setDebtor,
    error,
    setError,
    reduced,
    setReduced,
    pay,
  };
}

/** Photos go into files first; the order keeps their paths. */
async function storedPayment(
  { method, proof, parts }: PaymentInput,
  received: number,
  change: number,
): Promise<CheckoutPayment> {
  const { saveProofPhoto } = await import('@/services/payment/payment-proof');
  const name = String(Date.now());
  if (method !== 'split') {
    const isCash = method === 'cash';
    return {
      method,
      cashTendered: isCash ? received : null,
      changeAmount: isCash ? change : null,
      proofImage: proof ? await saveProofPhoto(name, proof) : null,
    };
  }
  const bagian: PaymentPart[] = [];
  for (const { foto, ...part } of parts ?? []) {
    bagian.push({ ...part, bukti: foto ? await saveProofPhoto(`${name}-${part.urutan}`, foto) : null });
  }
  const cash = splitCashTotals(bagian);
  return {
    method,
    cashTendered: cash.diterima,
    changeAmount: cash.kembalian,
    proofImage: bagian.find(({ bukti }) => bukti)?.bukti ?? null,
    bagian,
  };
}
