import { useNavigate } from 'react-router';
import { useKitchenName, useKitchenScreen } from '@/components/use-kitchen';
import { Button } from '@/components/ui/Button';
import { ListRow } from '@/components/ui/ListRow';
import { Panel } from '@/components/ui/Panel';
import { billDisplayName, billPlaceLabels } from '@/lib/order/bill-search';
import { billNumberLabel, type OpenBillCard } from '@/lib/order/open-bill';
import { pathOf } from '@/lib/shell/screens';
import { BillAmount } from '@/pages/kasir/BillAmount';
import { useFeatureFlags } from '@/stores/feature-flags';

/** Bills that can't be paid yet, since nobody has said that their dishes are made. Their guests may be asking. */
export function UnmadeBills({ bills }: { bills: readonly OpenBillCard[] }) {
  const kitchen = useKitchenName();
  const { table } = useFeatureFlags().labels;
  return (
    <Panel flush title={`Menunggu dibuat di ${kitchen}`} aside={<KitchenButton />}>
      {bills.map((card) => (
        <ListRow
          key={card.kunci}
          title={billDisplayName(card)}
          detail={[card.nama && billNumberLabel(card), ...billPlaceLabels(card, table)]
            .filter(Boolean)
            .join(' · ')}
          amount={<BillAmount bill={card} />}
        />
      ))}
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
