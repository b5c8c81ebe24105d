/*
 * Lists the printers already saved for some role, so that another role can take one with a press.
 * It also holds the props that pickers share and the framed list their rows stand in.
 */
import type { ReactNode } from 'react';
import { ListRow } from '@/components/ui/ListRow';
import { StateTag } from '@/components/ui/StateTag';
import type { PrinterRole } from '@/lib/printer-roles';
import { isSppDeviceId } from '@/printing/printer-device';
import type { Printers } from '@/services/printing/printer-setup';

export interface PickerProps {
  role: PrinterRole;
  printers: Printers;
  onChoose: (device: { id: string; name: string | null }) => void;
  onClose: () => void;
}

/** The printers that some role has already, for the others to share. */
export function KnownPrinters({
  printers,
  found = [],
  onChoose,
}: Pick<PickerProps, 'printers' | 'onChoose'> & { found?: readonly string[] }) {
  // A role without a printer is null here.
  const configs = Object.values(printers).filter((config) => config !== null);
  // The config changed last comes first. Dates are compared as text, and one without a date goes
  // to the end.
  const latest = configs.toSorted((a, b) => (b.updated_at ?? '').localeCompare(a.updated_at ?? ''))[0];
  // One row for each device, though several roles may use it. With ids A, A, B the second A is
  // found first at index 0, not 1, and drops out. Devices in found are left out too, as the caller
  // has them already.
  const known = configs.filter(
    ({ device_id: id }, index) =>
      configs.findIndex((config) => config.device_id === id) === index && !found.includes(id),
  );
  if (known.length === 0) return null;
  return (
    <PrinterRows title="Perangkat tersimpan (fallback)">
      {known.map(({ device_id: id, device_name: name }) => (
        <ListRow
          key={id}
          title={name || 'Printer tersimpan'}
          tag={id === latest?.device_id && <StateTag state="info">Sering dipakai</StateTag>}
          detail={`${isSppDeviceId(id) ? 'SPP' : 'BLE'} • ${id}`}
          onClick={() => onChoose({ id, name })}
        />
      ))}
    </PrinterRows>
  );
}

export function PrinterRows({ title, children }: { title?: string; children: ReactNode }) {
  return (
    <div>
      {title && <p className="mb-1 text-label text-tinta-2">{title}</p>}
      <div className="overflow-hidden rounded-tombol inset-ring inset-ring-garis">{children}</div>
    </div>
  );
}
