import { useQuery } from '@tanstack/react-query';
import { Tags } from 'lucide-react';
import { useEffect, useState } from 'react';
import { QueryView } from '@/components/QueryView';
import { Amount } from '@/components/ui/Amount';
import { AddButton } from '@/components/ui/AddButton';
import { Button } from '@/components/ui/Button';
import { ConfirmDialog } from '@/components/ui/ConfirmDialog';
import { DayRangeFields } from '@/components/ui/DayRangeFields';
import { Filters } from '@/components/ui/Filters';
import { IconButton } from '@/components/ui/IconButton';
import { ListRow } from '@/components/ui/ListRow';
import { LongList } from '@/components/ui/LongList';
import { Panel } from '@/components/ui/Panel';
import { Screen } from '@/components/ui/Screen';
import { EmptyState } from '@/components/ui/StateMessage';
import { showToast } from '@/components/ui/Toast';
import { TrashSign } from '@/components/ui/TrashSign';
import { useAct } from '@/components/use-act';
import { useRecentDays } from '@/components/use-recent-days';
import { pathOf } from '@/lib/shell/screens';
import { formatDay } from '@/lib/time';
import { seedDefaultExpenseCategories } from '@/services/cash/expense-categories';
import {
  cancelExpense,
  EXPENSE_PAYMENT_SOURCE_LABELS,
  expensesByCategoryQuery,
  expensesQuery,
  type ExpenseCategoryTotal,
  whyExpenseStays,
  type ListedExpense,
} from '@/services/cash/expense.service';
import { useActiveShiftStore } from '@/stores/active-shift.store';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';
import { ExpenseCategoriesSheet } from './ExpenseCategoriesSheet';
import { ExpenseFormSheet } from './ExpenseFormSheet';

const DAYS_SHOWN = 30;

/** What the business spends from day to day. */
export function ExpensesPage() {
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  const userId = useAuthStore((state) => state.currentUser?.id ?? '');
  const { range, changeRange } = useRecentDays(DAYS_SHOWN);
  const [sheet, setSheet] = useState<'form' | 'categories' | null>(null);
  const ownShiftId = useActiveShiftStore((state) => state.activeShift?.id ?? null);
  const [leaving, setLeaving] = useState<ListedExpense | null>(null);
  const { act } = useAct({ fallback: 'Gagal menghapus' });
  const expenses = useQuery(expensesQuery(outletId, range.from, range.to));
  const categories = useQuery(expensesByCategoryQuery(outletId, range.from, range.to));
  useEffect(() => {
    if (outletId) seedDefaultExpenseCategories(outletId).catch(() => undefined);
  }, [outletId]);
  const remove = (expense: ListedExpense) => {
    const refusal = whyExpenseStays(expense);
    if (refusal) act(() => Promise.reject(new Error(refusal)));
    else setLeaving(expense);
  };
  return (
    <Screen
      subtitle="Biaya harian usaha seperti sewa, gaji, listrik dan gas. Dipakai laporan Laba Rugi dan masuk ke Buku Kas di dashboard."
      back={pathOf('dashboard')}
      wide
      footer={
        <>
          <Button icon={<Tags className="size-5" />} onClick={() => setSheet('categories')}>
            Kategori
          </Button>
          <AddButton label="Catat Biaya" onClick={() => setSheet('form')} />
        </>
      }
    >
      <Filters summary={`${formatDay(range.from)} s/d ${formatDay(range.to)}`}>
        <DayRangeFields range={range} onChange={changeRange} />
      </Filters>
      <QueryView query={[expenses, categories]}>
        {([rows, totals]) => (
          <div className="grid items-start gap-4 lebar:grid-cols-[minmax(0,1fr)_360px]">
            <Totals count={rows.length} categories={totals} />
            {rows.length === 0 ? (
              <EmptyState
                title="Belum ada biaya tercatat di periode ini."
                message="Tanpa data biaya, laporan laba akan terlihat lebih besar dari kenyataan."
              />
            ) : (
              <Panel flush>
                <LongList
                  label="Biaya"
                  rows={rows}
                  rowKey={({ id }) => id}
                  row={(expense) => <ExpenseRow expense={expense} onRemove={() => remove(expense)} />}
                />
              </Panel>
            )}
          </div>
        )}
      </QueryView>
      {sheet === 'form' && <ExpenseFormSheet outletId={outletId} onClose={() => setSheet(null)} />}
      {sheet === 'categories' && (
        <ExpenseCategoriesSheet outletId={outletId} onClose={() => setSheet(null)} />
      )}
      {leaving && (
        <ConfirmDialog
          danger
          title="Hapus catatan biaya?"
          message={questionOf(leaving, ownShiftId)}
          confirmLabel="Ya, hapus"
          onCancel={() => setLeaving(null)}
          onConfirm={() => {
            setLeaving(null);
            act(async () => {
              await cancelExpense(leaving.id, userId);
              showToast('Biaya dihapus');
            });
          }}
        />
      )}
    </Screen>
  );
}

/** Whoever wants to enter the right one next reads first who can. */
function questionOf({ cash_mutation_id, shift_id, shift_holder }: ListedExpense, ownShiftId: string | null) {
  const effect =
    'Kalau biaya ini dibayar tunai dari laci, pengurangan kasnya ikut dibatalkan agar hitungan shift tetap benar.';
  return cash_mutation_id && shift_id !== ownShiftId && shift_holder
    ? `${effect} Biaya yang benar dicatat ${shift_holder} di Mutasi Kas.`
    : effect;
}

function ExpenseRow({ expense, onRemove }: { expense: ListedExpense; onRemove: () => void }) {
  const source = EXPENSE_PAYMENT_SOURCE_LABELS[expense.payment_source];
  const details = [
    formatDay(expense.expense_date),
    expense.category_name,
    source,
    expense.is_recurring === 1 && 'rutin',
    expense.notes,
  ];
  return (
    <div className="flex items-center pr-2">
      <div className="min-w-0 flex-1">
        <ListRow
          title={expense.description}
          detail={details.filter(Boolean).join(' · ')}
          amount={<Amount value={expense.amount} />}
        />
      </div>
      <IconButton label="Hapus biaya" icon={<TrashSign />} onClick={onRemove} />
    </div>
  );
}

function Totals({ count, categories }: { count: number; categories: readonly ExpenseCategoryTotal[] }) {
  const total = categories.reduce((sum, category) => sum + category.total, 0);
  return (
    <div className="flex flex-col gap-4 lebar:order-2">
      <Panel>
        <p className="text-label text-tinta-2">Total biaya periode ini</p>
        <Amount value={total} size="uang" />
        <p className="text-label text-tinta-2">{count} catatan</p>
      </Panel>
      {categories.length > 0 && <CategoryTotals categories={categories} total={total} />}
    </div>
  );
}

function CategoryTotals({
  categories,
  total,
}: {
  categories: readonly ExpenseCategoryTotal[];
  total: number;
}) {
  return (
    <Panel title="Per kategori">
      <ul className="flex flex-col gap-3">
        {categories.map(({ category_id: id, category_name: name, total: spent }) => (
          <li key={id ?? ''}>
            <p className="flex justify-between gap-4">
              <span className="min-w-0 truncate">{name}</span>
              <Amount value={spent} />
            </p>
            <div className="mt-1 h-2 rounded-bulat bg-baki">
              <div
                className="h-full rounded-bulat bg-pilih"
                style={{ width: `${total > 0 ? (spent / total) * 100 : 0}%` }}
              />
            </div>
          </li>
        ))}
      </ul>
    </Panel>
  );
}
