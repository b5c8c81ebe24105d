import { CancelSavedItemsDialog } from '@/pages/kasir/counter/CancelSavedItemsDialog';
import { billCheckSignature } from '@/lib/order/server-bill';
import { amountDue } from '@/lib/money/order-totals';
import { useCartStore } from '@/stores/cart.store';
import { BillPayGate } from './BillPayGate';
import { CentralBillCheckDialog } from './CentralBillCheckDialog';
import { CheckoutOptions } from './CheckoutOptions';
import { EqualSplitSheet } from './EqualSplitSheet';
import { GuestMoneyQuestion } from './GuestMoneyQuestion';
import { MemberBalancePaySheet } from './MemberBalancePaySheet';
import { MergeBillSheet } from './MergeBillSheet';
import { MixedPaymentSheet } from './MixedPaymentSheet';
import { PartialPaymentDialog } from './PartialPaymentDialog';
import { PaymentConfirmSheet } from './PaymentConfirmSheet';
import type { CheckoutFlow } from './use-checkout-flow';

/** Whatever lies over the checkout: the step that the cashier has opened, and above it what the system must know. */
export function CheckoutQuestion({ flow }: { flow: CheckoutFlow }) {
  const { checkout, central, orderId, pinPad } = flow;
  const { question } = checkout;
  return (
    <>
      <OpenStep flow={flow} />
      {/* A bill that couldn't be loaded anew says so first. */}
      {orderId && !flow.mayBePaid && !central.question && (
        <BillPayGate key={orderId} orderId={orderId} onPassed={flow.passBill} onBack={flow.leave} />
      )}
      {central.question && !pinPad && (
        <CentralBillCheckDialog key={billCheckSignature(central.question.news)} {...central.question} />
      )}
      {flow.guestMoney.question && (
        <GuestMoneyQuestion {...flow.guestMoney.question} mixBlock={flow.blocks.mix} />
      )}
      {flow.discount.dialog}
      {question && orderId && (
        <CancelSavedItemsDialog
          lines={question.lines}
          orderId={orderId}
          onBack={() => checkout.setQuestion(null)}
          onAgree={(cancellation) => {
            checkout.setQuestion(null);
            question.goOn(cancellation);
          }}
        />
      )}
      {pinPad}
    </>
  );
}

function OpenStep({ flow }: { flow: CheckoutFlow }) {
  const { step, close, way, checkout, central, blocks, toPay, orderId, isStoring, isAsking } = flow;
  const isLocked = useCartStore((cart) => cart.kunciHarga !== null);
  const { money, error } = checkout;
  switch (step?.is) {
    case undefined:
      return null;
    case 'pilihan':
      return (
        <CheckoutOptions
          anchor={step.anchor}
          splitBlock={blocks.share}
          mixBlock={blocks.mix}
          balanceBlock={whyNoBalance(orderId, way.required !== null)}
          // What was chosen may have opened the next step already.
          onClose={() => flow.open((now) => (now === step ? null : now))}
          onSplit={() => flow.open({ is: 'bagi' })}
          onMix={() => flow.openMixed(null)}
          onPart={flow.perMenu.open}
          onMerge={flow.openMerge}
          onDiscount={flow.discount.openDiscount}
          onVoucher={flow.discount.openVoucher}
          onBalance={() => way.choose('saldo')}
          onPayLater={flow.payLater}
        />
      );
    case 'bagi':
      return (
        <EqualSplitSheet
          total={toPay}
          onCancel={close}
          onConfirm={(people) => flow.openMixed(people)}
          onPayPerMenu={
            orderId && !isLocked
              ? () => {
                  close();
                  flow.perMenu.open();
                }
              : undefined
          }
        />
      );
    case 'campuran':
      return (
        <MixedPaymentSheet
          isAside={isAsking || central.question !== null || !flow.mayBePaid}
          bill={toPay}
          methods={flow.splitKinds}
          people={step.people}
          byPhone={step.fromGuests?.amount}
          isSaving={isStoring || central.isAsking}
          error={error}
          onCancel={close}
          onNextPart={central.beforeNextPart}
          onPaid={flow.payInParts}
        />
      );
    case 'sebagian':
      return (
        orderId && (
          <PartialPaymentDialog
            orderId={orderId}
            isSaving={isStoring}
            onCancel={close}
            onConfirm={flow.perMenu.split}
          />
        )
      );
    case 'gabung':
      return orderId && <MergeBillSheet orderId={orderId} onClose={close} />;
    case 'saldo':
      return (
        !isAsking && (
          <MemberBalancePaySheet
            tagihan={amountDue(money)}
            saving={isStoring}
            error={error}
            onCancel={close}
            onConfirm={(balance) => flow.pay({ method: 'saldo', balance })}
          />
        )
      );
    case 'konfirmasi':
      return (
        !isAsking &&
        way.kind &&
        way.kind !== 'cash' &&
        way.kind !== 'saldo' && (
          <PaymentConfirmSheet
            method={way.kind}
            amount={toPay}
            tip={money.tip_amount}
            isFromPhone={step.isFromPhone}
            partner={way.required?.partner}
            isSaving={isStoring || flow.isPaid}
            error={error}
            onCancel={close}
            onConfirm={flow.payConfirmed}
          />
        )
      );
  }
}

function whyNoBalance(orderId: string | null, isPartners: boolean): string {
  if (!orderId) return 'Simpan jadi Bayar Nanti dulu.';
  return isPartners ? 'Pesanan mitra antar dibayar lewat aplikasinya.' : '';
}
