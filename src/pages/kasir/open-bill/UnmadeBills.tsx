import { ChevronRight } from 'lucide-react';
import { useNavigate } from 'react-router';
import { useKitchenName, useKitchenScreen } from '@/components/use-kitchen';
import { Button } from '@/components/ui/Button';
import { ListRow } from '@/components/ui/ListRow';
import { Panel } from '@/components/ui/Panel';
import { useGrowingList } from '@/components/use-growing-list';
import { billDisplayName, billPlaceLabels } from '@/lib/order/bill-search';
import { billNumberLabel, type OpenBillCard } from '@/lib/order/open-bill';
import { pathOf } from '@/lib/shell/screens';
import { BillAmount } from '@/pages/kasir/BillAmount';
import { useFeatureFlags } from '@/stores/feature-flags';

/**
 * Bills of which nobody has said that their dishes are made. Where one person cooks and takes the money, nobody ever
 * does: a tap leads to the payment, which asks for it.
 */
export function UnmadeBills({
  bills,
  onPay,
}: {
  bills: readonly OpenBillCard[];
  /** For whoever may take money. */
  onPay?: (bill: OpenBillCard) => void;
}) {
  const kitchen = useKitchenName();
  const { table } = useFeatureFlags().labels;
  const { visible, end } = useGrowingList(bills, kitchen);
  return (
    <Panel flush title={`Menunggu dibuat di ${kitchen}`} aside={<KitchenButton />}>
      <div className="relative">
        {visible.map((card) => (
          <ListRow
            key={card.kunci}
            title={billDisplayName(card)}
            detail={[card.nama && billNumberLabel(card), ...billPlaceLabels(card, table)]
              .filter(Boolean)
              .join(' · ')}
            amount={
              <>
                <BillAmount bill={card} />
                {onPay && <ChevronRight className="size-5 shrink-0 text-tinta-2" aria-hidden />}
              </>
            }
            onClick={onPay && (() => onPay(card))}
          />
        ))}
        {end}
      </div>
    </Panel>
  );
}

/** To where dishes are marked as made. */
export function KitchenButton() {
  const kitchen = useKitchenName();
  const screen = useKitchenScreen();
  const navigate = useNavigate();
  return (
    screen && (
      <Button size="sedang" className="ml-auto" onClick={() => void navigate(pathOf(screen))}>
        Buka {kitchen}
      </Button>
    )
  );
}
