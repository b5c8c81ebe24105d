import { useState } from 'react';
import { useSearchParams } from 'react-router';
import { Screen } from '@/components/ui/Screen';
import { TabBar } from '@/components/ui/TabBar';
import { showToast } from '@/components/ui/Toast';
import { isOwnerOrManager } from '@/lib/people/hak-akses';
import { pathOf } from '@/lib/shell/screens';
import { recordSupplierPayment } from '@/services/cash/payables';
import { recordReceivablePayment } from '@/services/cash/receivables';
import { useActiveShiftStore } from '@/stores/active-shift.store';
import { useAuthStore } from '@/stores/auth.store';
import { PayableList } from './PayableList';
import { PaymentEntrySheet, type DebtPayment } from './PaymentEntrySheet';
import { ReceivableList } from './ReceivableList';

/** The debt that is being paid. */
export interface PaymentTarget {
  kind: 'receivable' | 'payable';
  id: string;
  label: string;
  outstanding: number;
  paid: number;
}

const TABS = [
  { id: 'piutang', label: 'Piutang (bon)' },
  { id: 'hutang', label: 'Hutang supplier' },
] as const;

/** What guests owe the business, and what the business owes its suppliers. */
export function ReceivablesPayablesPage() {
  const user = useAuthStore((state) => state.currentUser);
  const shiftId = useActiveShiftStore((state) => state.activeShift?.id ?? null);
  const isSuperior = isOwnerOrManager(user?.role);
  const [search] = useSearchParams();
  const [tab, setTab] = useState<(typeof TABS)[number]['id']>(
    search.get('tab') === 'hutang' ? 'hutang' : 'piutang',
  );
  const [target, setTarget] = useState<PaymentTarget | null>(null);

  const pay = async (payment: DebtPayment) => {
    if (!target || !user) return;
    const input = { ...payment, shiftId, userId: user.id };
    if (target.kind === 'receivable') await recordReceivablePayment({ ...input, receivableId: target.id });
    else await recordSupplierPayment({ ...input, purchaseOrderId: target.id });
    showToast(target.kind === 'receivable' ? 'Pembayaran tercatat' : 'Pembayaran hutang tercatat');
    setTarget(null);
  };

  return (
    <Screen wide back={pathOf('dashboard')}>
      {isSuperior && <TabBar label="Piutang & Hutang" tabs={TABS} value={tab} onChange={setTab} />}
      {isSuperior && tab === 'hutang' ? (
        <PayableList onPay={setTarget} />
      ) : (
        <ReceivableList onPay={setTarget} />
      )}
      {target && (
        <PaymentEntrySheet
          target={target}
          hasShift={shiftId !== null}
          onPay={pay}
          onClose={() => setTarget(null)}
        />
      )}
    </Screen>
  );
}
