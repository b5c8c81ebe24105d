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
  const { central, orderId, pinPad, toPay } = flow;
  const { guestMoney, reason } = flow.till;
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
      {/* Once the bill has changed, there is another one to ask. */}
      {guestMoney.asked?.toPay === toPay && (
        <GuestMoneyQuestion {...guestMoney.asked} mixBlock={flow.blocks.mix} onAnswer={guestMoney.answer} />
      )}
      {flow.discount.dialog}
      {reason.asked && orderId && (
        <CancelSavedItemsDialog
          lines={reason.asked}
          orderId={orderId}
          onBack={() => reason.answer(null)}
          onAgree={reason.answer}
        />
      )}
      {pinPad}
    </>
  );
}

function OpenStep({ flow }: { flow: CheckoutFlow }) {
  const { step, close, way, central, blocks, toPay, orderId, isStoring, isAsking, error, pay } = flow;
  const isLocked = useCartStore((cart) => cart.kunciHarga !== null);
  const { money } = flow.checkout;
  // A payment that waits for its cashier's answer may still be given up, also while the bill is loaded anew for it.
  const isSaving = (isStoring || flow.till.isChecking) && !central.question;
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
          byPhone={step.byPhone}
          isSaving={isSaving}
          error={error}
          onCancel={close}
          onNextPart={central.beforeNextPart}
          onTakenBack={flow.forgetError}
          onPaid={(parts) => void pay({ method: 'split', parts })}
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
            saving={isSaving}
            error={error}
            onCancel={close}
            onConfirm={(balance) => void pay({ method: 'saldo', balance })}
          />
        )
      );
    case 'konfirmasi':
      return (
        way.kind &&
        way.kind !== 'cash' &&
        way.kind !== 'saldo' && (
          <PaymentConfirmSheet
            isAside={isAsking || !flow.isReady}
            method={way.kind}
            amount={toPay}
            tip={money.tip_amount}
            isFromPhone={step.isFromPhone}
            partner={way.required?.partner}
            isSaving={isSaving || flow.isPaid}
            error={error}
            onCancel={close}
            onConfirm={(proof, hasCome) =>
              void pay({ method: way.kind!, namedId: way.namedId, proof, hasCome })
            }
          />
        )
      );
  }
}

function whyNoBalance(orderId: string | null, isPartners: boolean): string {
  if (!orderId) return 'Simpan jadi Bayar Nanti dulu.';
  return isPartners ? 'Pesanan mitra antar dibayar lewat aplikasinya.' : '';
}
