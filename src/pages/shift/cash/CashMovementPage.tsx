/*
 * Lets a cashier record money that enters or leaves the drawer, and look back at what was
 * recorded. The page waits for the active shift; Movements then joins the form from
 * useCashMovement with the shift's list and its totals. One flag, seesAll, governs the totals, the
 * notice and the amounts in the history, so the three agree on what is hidden. The save bar is
 * there only while the form is shown.
 */
import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { Navigate } from 'react-router';
import { MaskedAmount } from '@/components/MaskedAmount';
import { OpenDrawerButton } from '@/components/OpenDrawerButton';
import { QueryView } from '@/components/QueryView';
import { Figures } from '@/components/ui/Figures';
import { Notice } from '@/components/ui/Notice';
import { SaveBar } from '@/components/ui/SaveBar';
import { Screen } from '@/components/ui/Screen';
import { TabBar } from '@/components/ui/TabBar';
import { showToast } from '@/components/ui/Toast';
import { useActiveShift } from '@/components/use-active-shift';
import { useBlindCount } from '@/components/use-blind-count';
import type { Tables } from '@/db/rows';
import { maySeeDrawerAmounts } from '@/lib/cash/blind-count';
import type { CashDirection } from '@/lib/cash/cash-kinds';
import { pathOf } from '@/lib/shell/screens';
import { cashMutationsQuery, drawerCountQuery } from '@/services/cash/shift.queries';
import type { ShiftRow } from '@/services/cash/shift.service';
import { useAuthStore } from '@/stores/auth.store';
import { CashMovementForm } from './CashMovementForm';
import { CashMovementHistory } from './CashMovementHistory';
import { useCashMovement } from './use-cash-movement';

type Tab = CashDirection | 'history';
const TABS = [
  { id: 'cash_in', label: '+ Cash In' },
  { id: 'cash_out', label: '− Cash Out' },
  { id: 'history', label: 'Riwayat' },
] as const;

/** Money that enters or leaves the open drawer without a sale. */
export function CashMovementPage() {
  const { activeShift: shift, isLoading, read } = useActiveShift();
  // Redirects only after the read has ended without a shift. A shift that is already known stays
  // on screen during a later read. The key below gives another shift a fresh Movements, so the tab
  // and direction don't carry over.
  if (!shift && !isLoading) return <Navigate to={pathOf('cashier')} replace />;
  return shift ? (
    <Movements key={shift.id} shift={shift} />
  ) : (
    <Screen back={pathOf('cashier')}>
      <QueryView query={read} rows={4} />
    </Screen>
  );
}

function Movements({ shift }: { shift: ShiftRow }) {
  const [isHistory, setIsHistory] = useState(false);
  // The callback runs after a successful save. It turns to the history, so the cashier sees the
  // list and not an emptied form.
  const form = useCashMovement(shift, () => {
    showToast('Mutasi kas tercatat');
    setIsHistory(true);
  });
  const user = useAuthStore((state) => state.currentUser);
  const movements = useQuery(cashMutationsQuery(shift.id));
  const count = useQuery(drawerCountQuery(shift.id));
  const isBlind = useBlindCount(shift.outlet_id);
  // Either is enough: the rule for role and shift status, or a count already recorded for this
  // drawer. Until that count has been read its data is undefined, so amounts stay hidden from
  // whoever the rule doesn't allow.
  const seesAll = maySeeDrawerAmounts(shift.status, user?.role ?? null, isBlind) || Boolean(count.data);
  return (
    <Screen
      subtitle={`Shift: ${shift.name || '(tanpa nama)'}`}
      back={pathOf('cashier')}
      aside={<OpenDrawerButton shiftId={shift.id} />}
      footer={!isHistory && <SaveBar label="Catat" {...form} />}
    >
      <QueryView query={[movements, count]} rows={1}>
        {([rows]) => <Totals movements={seesAll ? rows : null} />}
      </QueryView>
      {!seesAll && (
        <Notice>
          Selama laci belum dihitung, total dan jumlah mutasi yang dicatat orang lain hanya untuk owner dan
          manajer.
        </Notice>
      )}
      <TabBar<Tab>
        label="Mutasi Kas"
        tabs={TABS}
        value={isHistory ? 'history' : form.direction}
        onChange={(tab) => {
          // The history is a flag beside the direction and not a third direction. The form's state
          // lives in the hook above, so looking at the history and returning to the same tab
          // leaves the entries as they were.
          setIsHistory(tab === 'history');
          if (tab !== 'history') form.turnTo(tab);
        }}
      />
      {isHistory ? (
        movements.data && (
          <CashMovementHistory movements={movements.data} seesAll={seesAll} userId={user?.id ?? ''} />
        )
      ) : (
        <CashMovementForm form={form} outletId={shift.outlet_id ?? ''} />
      )}
    </Screen>
  );
}

/** Only the two words where the sums must stay hidden. */
function Totals({ movements }: { movements: readonly Tables['cash_mutations'][] | null }) {
  // Without a list the sum becomes NaN, which hides it; an empty list gives a true 0. The
  // directions aren't set off against each other: 50,000 in and 20,000 out show as 50,000 and
  // 20,000, not as 30,000.
  const sum = (type: CashDirection) =>
    movements?.reduce((total, row) => total + (row.type === type ? row.amount : 0), 0) ?? Number.NaN;
  return (
    <Figures
      figures={[
        { label: 'Cash In', value: <MaskedAmount value={sum('cash_in')} size="judul" />, tone: 'baik' },
        { label: 'Cash Out', value: <MaskedAmount value={sum('cash_out')} size="judul" />, tone: 'awas' },
      ]}
    />
  );
}
