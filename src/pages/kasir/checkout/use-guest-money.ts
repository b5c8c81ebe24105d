import { useQueryClient } from '@tanstack/react-query';
import { useRef, useState } from 'react';
import { useIsOpen } from '@/components/use-is-open';
import { messageOf } from '@/lib/message-of';
import type { GuestMoneyWay } from '@/lib/order/guest-payment';
import { guestMoneyAdvice, guestMoneyQuery, type GuestMoney } from '@/services/payment/guest-money';
import { useBayarTamuStore } from '@/stores/guest-payments.store';
import { useCartStore } from '@/stores/cart.store';
import { isChargedTwice, type Charge } from './charged-twice';

/** Whether it is the money that has come already. */
type Charging = (isFromPhone: boolean) => void;

interface Question {
  /** What has come, and what is left of the bill or goes back. */
  text: string;
  wayOn: GuestMoneyWay | null;
  by: Charge;
  toPay: number;
  left: number;
  onWayOn: () => void;
  /** The whole bill is charged all the same. */
  onCharge: () => void;
  onBack: () => void;
}

/** What guests have paid by phone for the bill on the screen, and a question before they are charged for it again. */
export function useGuestMoney({
  toPay,
  mayMix,
  mayTakeQris,
  counted,
  goOn,
  onUnread,
}: {
  toPay: number;
  /** What has come may be one part of the payment. */
  mayMix: boolean;
  mayTakeQris: boolean;
  counted: readonly string[];
  /** As the checkout advises. */
  goOn: (way: GuestMoneyWay, money: GuestMoney) => void;
  onUnread: (message: string) => void;
}) {
  const cache = useQueryClient();
  const isOpen = useIsOpen();
  const orderId = useCartStore((cart) => cart.currentOrderId);
  const [question, setQuestion] = useState<Question | null>(null);
  /** What the cashier knows better. */
  const overruled = useRef(new Set<string>());

  const adviceOn = (money: GuestMoney) => {
    const { wayOn, ...advice } = guestMoneyAdvice(money, toPay, mayMix);
    return { ...advice, wayOn: wayOn === 'qris' && !mayTakeQris ? null : wayOn };
  };
  const beforeCharging = async (by: Charge, charge: Charging) => {
    const { daftar } = useBayarTamuStore.getState();
    if (!orderId || daftar.length === 0) return charge(false);
    const money = await cache.fetchQuery(guestMoneyQuery(orderId, daftar)).catch(messageOf);
    if (!isOpen() || useCartStore.getState().currentOrderId !== orderId) return;
    if (typeof money === 'string') return onUnread(money);
    if (!money) return charge(false);
    const { text, wayOn, left } = adviceOn(money);
    if (wayOn === 'campuran' && by === 'campuran') return goOn(wayOn, money);
    if (!isChargedTwice(money, toPay, by, wayOn, counted)) return charge(wayOn === 'qris');
    if (overruled.current.has(text)) return charge(false);
    const onBack = () => setQuestion(null);
    const onWayOn = () => {
      onBack();
      if (wayOn) goOn(wayOn, money);
    };
    const onCharge = () => {
      onBack();
      overruled.current.add(text);
      charge(false);
    };
    setQuestion({ text, wayOn, by, toPay, left, onWayOn, onCharge, onBack });
  };
  return {
    adviceOn,
    beforeCharging: (by: Charge, charge: Charging) => void beforeCharging(by, charge),
    // Once the bill has changed, there is another one to ask.
    question: question?.toPay === toPay ? question : null,
  };
}
