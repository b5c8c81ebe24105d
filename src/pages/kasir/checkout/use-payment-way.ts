import { useQuery } from '@tanstack/react-query';
import { partnerPaymentMethod } from '@/lib/menu/price-levels';
import { activePaymentMethodsQuery } from '@/services/menu/master-data.service';
import { useAppStore } from '@/stores/app.store';
import { useKeptStep } from '@/stores/payment-steps';
import { useEnabledMethods } from './payment-methods';
import type { PaymentKind } from '@/lib/money/payment-methods';
import { useSalePartner } from './use-sale-partner';

interface Way {
  kind: PaymentKind | null;
  /** The provider or account, where the outlet tells them apart. */
  namedId: string | null;
  /** By QRIS only: payments that guests have made by phone, which are this money. */
  guestPayments: readonly string[];
}

const NONE: readonly string[] = [];

/** How the bill is paid: as its delivery partner demands, else as the cashier chooses. */
export function usePaymentWay() {
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  const methods = useEnabledMethods();
  const { data = [] } = useQuery(activePaymentMethodsQuery(outletId));
  const { partner } = useSalePartner();
  const [chosen, setChosen] = useKeptStep<Way | null>('way', null);
  const isEnabled = (kind: string) => methods.some((method) => method.kind === kind);
  const named = data.filter(({ settlement_type }) => isEnabled(settlement_type));
  const required = partnerPaymentMethod(partner, named);
  const way: Way = required
    ? { kind: required.settlement_type as PaymentKind, namedId: required.id, guestPayments: NONE }
    : (chosen ?? { kind: isEnabled('cash') ? 'cash' : null, namedId: null, guestPayments: NONE });
  return {
    ...way,
    methods,
    named,
    /** The partner's own method; then there is nothing to choose. */
    required: required && partner ? { name: required.name, partner: partner.name } : null,
    isChosen: chosen !== null,
    choose: (kind: PaymentKind, namedId: string | null = null) =>
      setChosen({ kind, namedId, guestPayments: kind === way.kind ? way.guestPayments : NONE }),
    countGuestPayments: (guestPayments: readonly string[]) =>
      setChosen({ kind: 'qris', namedId: way.kind === 'qris' ? way.namedId : null, guestPayments }),
    reset: () => setChosen(null),
  };
}
