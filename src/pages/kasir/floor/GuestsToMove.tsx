/*
 * Shows the first warning as a notice and, if there are more, a button that opens a sheet with the
 * whole list, the first one included. Nothing is sorted here, so the caller must put the most
 * urgent warning first.
 */
import { useState, type ReactNode } from 'react';
import { BottomSheet } from '@/components/ui/BottomSheet';
import { Button } from '@/components/ui/Button';
import { Notice } from '@/components/ui/Notice';
import type { SeatedGuestWarning } from '@/lib/floor/table-status';

/** Whose tables others have booked. The most urgent is read at once, all others at a touch. */
export function GuestsToMove({ warnings }: { warnings: readonly SeatedGuestWarning[] }) {
  const [isOpen, setOpen] = useState(false);
  const [first, ...others] = warnings;
  if (!first) return null;
  // With a single warning this is false, which React draws as nothing; with three the button reads
  // "2 meja lagi".
  const more = others.length > 0 && (
    <Button size="sedang" className="text-tinta" onClick={() => setOpen(true)}>
      {others.length} meja lagi
    </Button>
  );
  return (
    <>
      <Warning {...first} action={more} />
      {isOpen && (
        <BottomSheet title="Meja yang ditunggu tamu berikutnya" onClose={() => setOpen(false)}>
          <div className="flex flex-col gap-2">
            {warnings.map((warning) => (
              <Warning key={warning.message} {...warning} />
            ))}
          </div>
        </BottomSheet>
      )}
    </>
  );
}

/**
 * Only the level `lewat` gets the tone `bahaya`; another level is shown as `awas`.
 */
function Warning({ level, message, action }: SeatedGuestWarning & { action?: ReactNode }) {
  return (
    <Notice tone={level === 'lewat' ? 'bahaya' : 'awas'} action={action}>
      {message}
    </Notice>
  );
}
