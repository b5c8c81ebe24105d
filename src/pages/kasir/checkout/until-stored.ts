import { afterNextFrame } from '@/components/ui/next-frame';
import {
  processPayment,
  type PaidOrder,
  type PaymentInput,
  type ShownBill,
} from '@/services/payment/process-payment';

const SHOWN_MS = 500;

/** The change is due as soon as the money is stored: printers, drawer and stock follow once it is on the screen. */
export function untilStored(bill: ShownBill, input: PaymentInput): Promise<PaidOrder> {
  return new Promise((resolve, refuse) => {
    const onStored = (paid: PaidOrder) => {
      resolve(paid);
      return new Promise<void>((isShown) => {
        afterNextFrame(isShown);
        // A screen that has gone dark draws nothing.
        setTimeout(isShown, SHOWN_MS);
      });
    };
    processPayment(bill, input, onStored).then(resolve, refuse);
  });
}
