/*
 * Draws a role's printer as one line, with its name and shortened id or the caller's text when
 * none is set, beside the buttons that act on it. It holds no state: config and handlers come from
 * the usePrinterRole result passed in. Scanning is offered with or without a config, so a printer
 * can be replaced without letting it go first.
 */
import { Bluetooth, CircleCheck, CircleDashed } from 'lucide-react';
import { Button } from '@/components/ui/Button';
import type { usePrinterRole } from './use-printer-role';

/**
 * An id shorter than this is shown whole, yet still followed by the dots.
 */
const SHOWN_ID_LENGTH = 12;

/** Which printer it is, and what can be done with it. */
export function PrinterIdentity({
  role: { config, isTesting, scan, test, remove },
  missing,
}: {
  /**
   * Derived from the hook, so a change to what it returns is type-checked here.
   */
  role: ReturnType<typeof usePrinterRole>;
  missing: string;
}) {
  return (
    <div className="flex flex-wrap items-center justify-between gap-x-4 gap-y-2">
      {config ? (
        <p className="flex min-w-0 items-center gap-2">
          <CircleCheck className="size-5 shrink-0 text-baik" aria-hidden />
          <span className="truncate font-tegas">{config.device_name}</span>
          <span className="truncate text-kecil text-tinta-2">
            ({config.device_id.slice(0, SHOWN_ID_LENGTH)}...)
          </span>
        </p>
      ) : (
        <p className="flex items-center gap-2 text-tinta-2">
          <CircleDashed className="size-5 shrink-0" aria-hidden />
          {missing}
        </p>
      )}
      <div className="flex flex-wrap gap-2">
        {config && (
          <>
            <Button kind="polos" size="sedang" className="text-bahaya" onClick={remove}>
              Lepas
            </Button>
            <Button size="sedang" busy={isTesting && 'Mencetak...'} onClick={test}>
              Test
            </Button>
          </>
        )}
        <Button size="sedang" icon={<Bluetooth className="size-5 shrink-0" aria-hidden />} onClick={scan}>
          Scan Printer
        </Button>
      </div>
    </div>
  );
}
