import { useShowBills } from '@/components/show-bills';
import { Button } from '@/components/ui/Button';
import { useScreenFacts } from '@/components/use-screen-facts';
import { titleOf } from '@/lib/shell/screens';
import { mayOpen } from '@/lib/shell/way-on';

/** Leads to the bills at tables, for whoever may open their plan. */
export function PlanButton() {
  const facts = useScreenFacts();
  const showBills = useShowBills();
  if (!facts || !mayOpen('floorPlan', facts)) return null;
  return (
    <Button size="sedang" onClick={() => showBills('denah')}>
      Buka {titleOf('floorPlan', facts)}
    </Button>
  );
}
