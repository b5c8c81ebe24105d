import { leadsOn } from '@/components/ui/lead-on';
import { NumberField } from '@/components/ui/NumberField';
import { Amount } from '@/components/ui/Amount';
import { DEFAULT_CASH_DENOMINATIONS } from '@/services/cash/denominations';
import type { Denominations } from '@/services/cash/drawer-count';

const MAX_DIGITS = 6;

/** Banknotes and coins, the largest first. */
export function DenominationCounter({
  counts,
  denominations,
  onChange,
}: {
  counts: Denominations;
  denominations: readonly number[];
  onChange: (counts: Denominations) => void;
}) {
  const offered = denominations.length > 0 ? denominations : DEFAULT_CASH_DENOMINATIONS;
  const held = Object.entries(counts).flatMap(([value, pieces]) => (pieces > 0 ? [Number(value)] : []));
  const values = [...new Set([...offered, ...held])].toSorted((a, b) => b - a);
  return (
    <form
      aria-label="Per pecahan"
      className="grid gap-x-8 tegak:grid-cols-2"
      {...leadsOn}
      onSubmit={(event) => {
        event.preventDefault();
        (document.activeElement as HTMLElement | null)?.blur();
      }}
    >
      {values.map((value) => {
        const pieces = counts[value] ?? 0;
        return (
          <div
            key={value}
            className="grid min-h-12 grid-cols-[3rem_1rem_5rem_1fr] items-center gap-2 border-b border-garis py-1"
          >
            <span className="text-right font-tegas">{value >= 1000 ? `${value / 1000}rb` : value}</span>
            <span className="text-center text-tinta-2">×</span>
            <NumberField
              whole
              hideLabel
              label={`Jumlah lembar/koin ${value}`}
              placeholder="0"
              value={pieces > 0 ? String(pieces) : ''}
              onChange={(typed) => onChange({ ...counts, [value]: Number(typed.slice(0, MAX_DIGITS)) })}
            />
            <span className="text-right">{pieces > 0 ? <Amount value={value * pieces} /> : '—'}</span>
          </div>
        );
      })}
      <button type="submit" hidden />
    </form>
  );
}
