import type { ReactNode } from 'react';
import { bringIntoView } from '@/components/ui/bring-into-view';
import { Button } from '@/components/ui/Button';
import { Notice } from '@/components/ui/Notice';
import { Panel } from '@/components/ui/Panel';
import { AmountAtFoot } from './AmountAtFoot';
import { CashEntry } from './CashEntry';
import { DepositNotice } from './DepositNotice';
import { DebtorFields } from './DebtorFields';
import { MethodPicker } from './MethodPicker';
import type { CheckoutFlow } from './use-checkout-flow';

/** How the guest pays. Whatever is chosen above it, the way on keeps its place at the foot. */
export function MoneyPanel({ flow, payButton }: { flow: CheckoutFlow; payButton: ReactNode }) {
  const { way, checkout, toPay, isStoring, blocks, step } = flow;
  const { kind: method } = way;
  return (
    <Panel className="flex flex-col gap-3 max-lebar:order-first max-lebar:col-span-full lebar:col-start-3 lebar:row-span-2 lebar:row-start-1! lebar:h-full lebar:overflow-hidden! lebar:padat:gap-2">
      <div className="flex flex-col gap-3 tegak:max-lebar:pendek:grid tegak:max-lebar:pendek:grid-cols-2 tegak:max-lebar:pendek:gap-4 lebar:-mx-1 lebar:min-h-0 lebar:flex-1 lebar:overflow-y-auto lebar:px-1">
        <div className="flex flex-col gap-3">
          <MethodPicker way={way} isStoring={isStoring} />
        </div>
        <div
          key={method}
          ref={way.isChosen ? bringIntoView : undefined}
          className="flex flex-col gap-3 empty:hidden ceper:gap-2"
        >
          <DepositNotice checkout={checkout} toPay={toPay} />
          {method === 'cash' && toPay > 0 && (
            <CashEntry
              checkout={checkout}
              toPay={toPay}
              isStoring={isStoring}
              isReady={flow.isReady}
              onEnter={() => flow.canPay && flow.payNow()}
              onExact={flow.payExactly}
            />
          )}
          {method === 'credit' && <DebtorFields debtor={checkout.debtor} onChange={checkout.setDebtor} />}
          {blocks.balance && <NoBalance why={blocks.balance} flow={flow} />}
        </div>
      </div>
      {flow.error && (!step || step.is === 'pilihan' || step.is === 'sebagian') && (
        // On narrow screens the cashier may have scrolled on to the tip, and would see nothing happen.
        <div ref={bringIntoView}>
          <Notice tone="bahaya">{flow.error}</Notice>
        </div>
      )}
      {/* In low windows beside each other. */}
      <div className="flex flex-col gap-3 empty:hidden lebar:padat:flex-row lebar:padat:items-stretch">
        <div className="empty:hidden max-lebar:ceper:hidden lebar:padat:flex-3 lebar:padat:empty:block">
          {method && !blocks.balance && <AmountAtFoot method={method} cash={checkout.cash} due={toPay} />}
        </div>
        <div className="max-lebar:hidden lebar:padat:flex-2">{payButton}</div>
      </div>
    </Panel>
  );
}

function NoBalance({ why, flow: { orderId, payLater, checkout } }: { why: string; flow: CheckoutFlow }) {
  const [label, mend] = orderId
    ? ['Kosongkan tip', () => checkout.setTip('')]
    : ['Simpan jadi Bayar Nanti', payLater];
  return (
    <Notice
      tone="awas"
      action={
        (!orderId || Number(checkout.tip) > 0) && (
          <Button size="sedang" className="text-tinta" onClick={mend}>
            {label}
          </Button>
        )
      }
    >
      {why}
    </Notice>
  );
}
