import { ChevronLeft, ChevronRight } from 'lucide-react';
import { useEffect, useRef, useState, type KeyboardEvent } from 'react';
import { todayWib } from '@/lib/time';
import { IconButton } from './IconButton';

const DAY_MS = 86_400_000;
const WEEK = ['Sen', 'Sel', 'Rab', 'Kam', 'Jum', 'Sab', 'Min'];
const STEPS: Readonly<Record<string, number>> = { ArrowLeft: -1, ArrowRight: 1, ArrowUp: -7, ArrowDown: 7 };
const monthName = new Intl.DateTimeFormat('id-ID', { month: 'long', year: 'numeric', timeZone: 'UTC' });
const dayName = new Intl.DateTimeFormat('id-ID', {
  weekday: 'long',
  day: 'numeric',
  month: 'long',
  year: 'numeric',
  timeZone: 'UTC',
});

/** One month to choose a day from; weeks begin on Monday. */
export function Calendar({
  value,
  onChange,
  min = '',
  max = '9999',
}: {
  value: string;
  onChange: (day: string) => void;
  min?: string;
  max?: string;
}) {
  const today = todayWib();
  // The day that the arrow keys have reached; its month is shown.
  const [reached, setReached] = useState(value || (today > max ? max : today));
  const byKey = useRef(false);
  const grid = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (byKey.current) grid.current?.querySelector<HTMLElement>('[tabindex="0"]')?.focus();
    byKey.current = false;
  }, [reached]);

  const onKeyDown = (event: KeyboardEvent) => {
    const step = STEPS[event.key];
    if (!step) return;
    event.preventDefault();
    byKey.current = true;
    setReached(daysLater(reached, step));
  };
  return (
    <div className="w-84 max-w-[calc(100vw-32px)]">
      <div className="flex items-center justify-between">
        <IconButton
          label="Bulan sebelumnya"
          icon={<ChevronLeft />}
          onClick={() => setReached(monthsLater(reached, -1))}
        />
        <p aria-live="polite" className="font-tebal">
          {monthName.format(new Date(reached))}
        </p>
        <IconButton
          label="Bulan berikutnya"
          icon={<ChevronRight />}
          onClick={() => setReached(monthsLater(reached, 1))}
        />
      </div>
      <div aria-hidden className="grid grid-cols-7 py-1 text-center text-kecil text-tinta-2">
        {WEEK.map((name) => (
          <span key={name}>{name}</span>
        ))}
      </div>
      <div ref={grid} role="group" aria-label="Tanggal" className="grid grid-cols-7">
        {shownDays(reached).map((day) => {
          const look =
            day === value
              ? 'bg-pilih font-tebal text-pada-pilih'
              : day === today
                ? 'font-tebal inset-ring-2 inset-ring-garis-kuat'
                : day.slice(0, 7) === reached.slice(0, 7)
                  ? 'active:bg-baki'
                  : 'text-tinta-2';
          return (
            <button
              key={day}
              type="button"
              tabIndex={day === reached ? 0 : -1}
              aria-label={dayName.format(new Date(day))}
              aria-pressed={day === value}
              disabled={day < min || day > max}
              onClick={() => onChange(day)}
              onKeyDown={onKeyDown}
              className={`h-12 rounded-tombol disabled:text-tinta-2 disabled:line-through disabled:opacity-60 ceper:h-9 ${look}`}
            >
              {Number(day.slice(8))}
            </button>
          );
        })}
      </div>
    </div>
  );
}

/** Whole weeks, always six, so that nothing below them moves. */
function shownDays(day: string): string[] {
  const first = `${day.slice(0, 8)}01`;
  const weekday = (new Date(first).getUTCDay() + 6) % 7;
  return Array.from({ length: 42 }, (_, place) => daysLater(first, place - weekday));
}

function daysLater(day: string, days: number): string {
  return new Date(Date.parse(day) + days * DAY_MS).toISOString().slice(0, 10);
}

function monthsLater(day: string, months: number): string {
  const date = new Date(`${day.slice(0, 8)}01`);
  date.setUTCMonth(date.getUTCMonth() + months);
  return date.toISOString().slice(0, 10);
}
