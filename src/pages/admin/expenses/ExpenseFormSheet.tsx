import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { ChoiceRow } from '@/components/ui/ChoiceRow';
import { DateField } from '@/components/ui/DateField';
import { FormSheet } from '@/components/ui/FormSheet';
import { RupiahInput } from '@/components/ui/RupiahInput';
import { SegmentedChoice } from '@/components/ui/SegmentedChoice';
import { SelectField } from '@/components/ui/SelectField';
import { TextField } from '@/components/ui/TextField';
import { showToast } from '@/components/ui/Toast';
import { useSave } from '@/components/use-save';
import { expenseDateInputBounds } from '@/lib/cash/expense-date';
import { todayWib } from '@/lib/time';
import { expenseCategoriesQuery } from '@/services/cash/expense-categories';
import {
  EXPENSE_PAYMENT_SOURCE_LABELS,
  recordExpense,
  type ExpenseSource,
} from '@/services/cash/expense.service';
import { useActiveShiftStore } from '@/stores/active-shift.store';
import { useAuthStore } from '@/stores/auth.store';
import { useOthersDrawer } from '@/pages/admin/use-others-drawer';

const SOURCES = (['cash', 'bank', 'other'] as const).map((id) => ({
  id,
  label: EXPENSE_PAYMENT_SOURCE_LABELS[id],
}));

export function ExpenseFormSheet({ outletId, onClose }: { outletId: string; onClose: () => void }) {
  const user = useAuthStore((state) => state.currentUser);
  const shiftId = useActiveShiftStore((state) => state.activeShift?.id ?? null);
  const { data: categories = [] } = useQuery(expenseCategoriesQuery(outletId));
  const othersDrawer = useOthersDrawer('expense');
  const [today] = useState(todayWib);
  const [description, setDescription] = useState('');
  const [digits, setDigits] = useState('');
  const [chosenCategory, setCategory] = useState<string | null>(null);
  const [expenseDate, setDate] = useState(today);
  const [paymentSource, setSource] = useState<ExpenseSource>('cash');
  const [isRecurring, setRecurring] = useState(false);
  const [notes, setNotes] = useState('');
  const categoryId = chosenCategory ?? categories[0]?.id ?? '';
  const amount = Number(digits);
  const isComplete = description.trim() !== '' && amount > 0;
  const saving = useSave(
    () =>
      recordExpense({
        outletId,
        categoryId: categoryId || null,
        shiftId,
        description,
        amount,
        expenseDate,
        paymentSource,
        isRecurring,
        notes: notes.trim() || null,
        userId: user?.id ?? '',
      }),
    {
      fallback: 'Gagal menyimpan',
      onDone: () => {
        showToast('Biaya tercatat');
        onClose();
      },
    },
  );
  return (
    <FormSheet
      title="Catat Biaya"
      saveLabel="Simpan Biaya"
      note={!isComplete && 'Isi keterangan dan nominalnya dulu.'}
      disabled={!isComplete || (paymentSource === 'cash' && othersDrawer !== null)}
      saving={saving}
      onClose={onClose}
    >
      <TextField label="Keterangan" example="Beli gas 3kg" value={description} onChange={setDescription} />
      <RupiahInput label="Nominal" value={digits} onChange={setDigits} />
      <div className="grid gap-4 tegak:grid-cols-2">
        <SelectField
          label="Kategori"
          value={categoryId}
          onChange={setCategory}
          options={[
            { value: '', label: '(tanpa kategori)' },
            ...categories.map(({ id, name }) => ({ value: id, label: name })),
          ]}
        />
        <DateField
          required
          label="Tanggal biaya"
          value={expenseDate}
          onChange={setDate}
          {...expenseDateInputBounds(today, user?.role === 'owner')}
        />
      </div>
      <div>
        <p className="mb-1 text-label text-tinta-2">Sumber dana</p>
        <SegmentedChoice label="Sumber dana" options={SOURCES} value={paymentSource} onChange={setSource} />
        {paymentSource === 'cash' && (
          <p className="mt-2 text-label font-tegas text-awas">
            {shiftId
              ? 'Uang diambil dari laci — kas shift otomatis berkurang.'
              : (othersDrawer ?? 'Tidak ada shift terbuka, jadi kas laci tidak ikut dikurangi.')}
          </p>
        )}
      </div>
      <ChoiceRow kind="checkbox" checked={isRecurring} onSelect={() => setRecurring(!isRecurring)}>
        Biaya rutin bulanan
      </ChoiceRow>
      <TextField label="Catatan (opsional)" value={notes} onChange={setNotes} />
    </FormSheet>
  );
}
