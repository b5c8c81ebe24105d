/*
 * Shows the lines of a bill as checkboxes, some with a stepper, so that part of the bill can be
 * picked. The parent owns the map of picked quantities; ticking and stepping both go through one
 * function that builds the next map and hands it up. A line is ticked exactly when its quantity in
 * that map is above zero.
 */
import { Check } from 'lucide-react';
import { Stepper } from '@/components/ui/Stepper';
import { canSplitLineByUnit, wholeOnlyReason, type SplitLine } from '@/lib/money/bill-split';
import { formatRupiah } from '@/lib/money/money';
import { formatQty } from '@/lib/money/quantity';

/** How much of each line is chosen; lines that aren't have no entry. */
export type PickedQuantities = ReadonlyMap<string, number>;

/** Lines of a bill to tick, and where possible to take only some units of. */
export function ItemPickList({
  lines,
  picked,
  verb,
  rent,
  onPick,
}: {
  lines: readonly SplitLine[];
  picked: PickedQuantities;
  /** What ticking does, for those who hear the screen. */
  verb: string;
  /** Whether rent of a games table may be ticked, and what to say about it. */
  rent: { isAllowed: boolean; hint: string };
  onPick: (picked: PickedQuantities) => void;
}) {
  // Keeps stored quantities above zero and at most what the line holds: asking for 5 of a line of
  // 3 stores 3.
  const pick = (line: SplitLine, quantity: number) => {
    // A copy, because the parent's map is read-only, and a new object lets React see that
    // something changed.
    const next = new Map(picked);
    // Zero removes the entry instead of storing 0, so the map's keys are just the chosen lines.
    if (quantity <= 0) next.delete(line.id);
    else next.set(line.id, Math.min(quantity, line.quantity));
    onPick(next);
  };
  return (
    <ul className="flex flex-col gap-2">
      {lines.map((line) => {
        const quantity = picked.get(line.id) ?? 0;
        // Only rent can be switched off, and then its checkbox no longer responds.
        const isOff = line.sewa && !rent.isAllowed;
        // Shown as a warning under the line when there is one.
        const reason = wholeOnlyReason(line);
        // The checkbox takes the whole line or nothing. The stepper, for smaller amounts, appears
        // only on lines that aren't rent and can be split by unit; stepping down to 0 unticks the
        // line.
        return (
          <li
            key={line.id}
            className={`flex flex-wrap items-center gap-x-3 rounded-tombol px-3 ${quantity > 0 ? 'bg-baki inset-ring-2 inset-ring-pilih' : 'inset-ring inset-ring-garis-kuat'} ${isOff ? 'opacity-50' : ''}`}
          >
            <button
              type="button"
              role="checkbox"
              aria-checked={quantity > 0}
              aria-label={`${verb} ${line.name}`}
              disabled={isOff}
              onClick={() => pick(line, quantity > 0 ? 0 : line.quantity)}
              className="flex min-h-14 min-w-0 flex-1 items-center gap-3 py-2 text-left"
            >
              <span
                className={`grid size-6 shrink-0 place-items-center rounded-tanda ${quantity > 0 ? 'bg-pilih text-pada-pilih' : 'inset-ring-2 inset-ring-garis-kuat'}`}
              >
                {quantity > 0 && <Check className="size-4" strokeWidth={3} aria-hidden />}
              </span>
              <span className="min-w-0">
                <b className="block font-tegas">
                  {line.name}
                  {line.variant_name && ` · ${line.variant_name}`}
                </b>
                <span className="block text-label text-tinta-2">
                  {line.sewa ? rent.hint : itemPickLineDetail(line)}
                </span>
                {reason && <span className="block text-label text-awas">{reason}</span>}
              </span>
            </button>
            {!line.sewa && canSplitLineByUnit(line) && (
              <Stepper
                label={line.name}
                value={quantity}
                text={`${quantity}/${line.quantity}`}
                min={0}
                max={line.quantity}
                onChange={(units) => pick(line, units)}
              />
            )}
          </li>
        );
      })}
    </ul>
  );
}

/**
 * Progress in steps takes precedence over waiting: a line of 3 with bertahap set and dibuat at 2
 * ends in "2 sudah jadi", even if menunggu is set too.
 */
function itemPickLineDetail(line: SplitLine): string {
  const kitchen = line.bertahap
    ? ` · ${formatQty(line.dibuat)} sudah jadi`
    : line.menunggu
      ? ' · menunggu dibuat'
      : '';
  return `${formatQty(line.quantity)} · ${formatRupiah(line.subtotal)}${kitchen}`;
}
