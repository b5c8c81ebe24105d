import { ChevronRight } from 'lucide-react';
import { useScreenFacts } from '@/components/use-screen-facts';
import { useShowBills } from '@/components/show-bills';
import { ListRow } from '@/components/ui/ListRow';
import { Panel } from '@/components/ui/Panel';
import { billDisplayName, billPlaceLabels } from '@/lib/order/bill-search';
import type { OpenBillCard } from '@/lib/order/open-bill';
import { titleOf } from '@/lib/shell/screens';
import { mayOpen } from '@/lib/shell/way-on';
import { BillAmount } from '@/pages/kasir/BillAmount';

/** What a search has found beside the list: each leads to its table. */
export function BillsAtTables({ bills }: { bills: readonly OpenBillCard[] }) {
  const facts = useScreenFacts();
  const showBills = useShowBills();
  if (!facts) return null;
  const leads = mayOpen('floorPlan', facts);
  return (
    <Panel flush title={`Ada di ${titleOf('floorPlan', facts)}`}>
      {bills.map((card) => (
        <ListRow
          key={card.kunci}
          title={billDisplayName(card)}
          detail={billPlaceLabels(card, facts.labels.table).join(' · ')}
          amount={
            <>
              <BillAmount bill={card} />
              {leads && <ChevronRight className="size-5 shrink-0 text-tinta-2" aria-hidden />}
            </>
          }
          onClick={leads ? () => showBills('denah', card.orderIds[0]) : undefined}
        />
      ))}
    </Panel>
  );
}
