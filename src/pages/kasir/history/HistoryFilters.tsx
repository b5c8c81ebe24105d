import { DayRangeFields, lastDays } from '@/components/ui/DayRangeFields';
import { SegmentedChoice } from '@/components/ui/SegmentedChoice';
import { SelectField, type SelectOption } from '@/components/ui/SelectField';
import { SearchField } from '@/components/ui/TextField';
import type { HistoryChoices } from './use-order-history';

interface FilterProps {
  choices: HistoryChoices;
  onChange: (changes: Partial<HistoryChoices>) => void;
}

const PERIODS = [
  { id: '0', label: 'Hari ini' },
  { id: '7', label: '7 hari' },
  { id: '30', label: '30 hari' },
];

const STATUS_OPTIONS: SelectOption<HistoryChoices['status']>[] = [
  { value: '', label: 'Semua' },
  { value: 'ready', label: 'Siap diantar' },
  { value: 'paid', label: 'Lunas' },
  { value: 'voided', label: 'Void' },
  { value: 'refunded', label: 'Refund' },
  { value: 'cancelled', label: 'Dibatalkan' },
];

export function PeriodChoice({ choices, onChange }: FilterProps) {
  const current = PERIODS.find(({ id }) => {
    const { from, to } = lastDays(Number(id));
    return choices.from === from && choices.to === to;
  });
  return (
    <SegmentedChoice
      label="Periode"
      options={PERIODS}
      value={current?.id ?? ''}
      onChange={(days) => onChange(lastDays(Number(days)))}
    />
  );
}

export function HistoryFilters({ choices, onChange }: FilterProps) {
  return (
    <div className="grid grid-cols-2 gap-x-3 gap-y-2 tegak:sticky tegak:top-0 tegak:z-10 tegak:-mb-3 tegak:grid-cols-3 tegak:bg-meja tegak:pb-3">
      <DayRangeFields range={choices} onChange={onChange} />
      <SelectField
        className="max-tegak:col-span-2"
        label="Status"
        options={STATUS_OPTIONS}
        value={choices.status}
        onChange={(status) => onChange({ status })}
      />
      <SearchField
        className="col-span-full"
        label="Cari order"
        placeholder="Cari no. order / nama customer..."
        value={choices.search}
        onChange={(search) => onChange({ search })}
      />
    </div>
  );
}
