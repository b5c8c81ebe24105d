import { Popover } from '@base-ui/react/popover';
import { CalendarDays } from 'lucide-react';
import { useState } from 'react';
import { Calendar } from './Calendar';

/** A day chosen without typing: in a date field, or by itself where the day stands in the title. */
export function CalendarButton({
  value,
  min,
  max,
  disabled,
  className = '',
  onChange,
}: {
  value: string;
  min?: string;
  max?: string;
  disabled?: boolean;
  className?: string;
  onChange: (day: string) => void;
}) {
  const [isOpen, setOpen] = useState(false);
  return (
    <Popover.Root open={isOpen} onOpenChange={setOpen}>
      <Popover.Trigger
        disabled={disabled}
        aria-label="Buka kalender"
        className={`grid size-12 shrink-0 place-items-center ${className}`}
      >
        <CalendarDays className="size-5" />
      </Popover.Trigger>
      <Popover.Portal>
        <Popover.Positioner side="bottom" align="end" sideOffset={8} collisionPadding={8} className="z-60">
          <Popover.Popup
            aria-label="Kalender"
            className="rounded-kartu bg-kertas p-2 shadow-melayang outline-none"
          >
            <Calendar
              value={value}
              min={min}
              max={max}
              onChange={(day) => {
                setOpen(false);
                onChange(day);
              }}
            />
          </Popover.Popup>
        </Popover.Positioner>
      </Popover.Portal>
    </Popover.Root>
  );
}
