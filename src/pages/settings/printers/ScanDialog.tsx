/*
 * Scans for devices while the dialog is open and lists them for one role. The query holds the
 * finds; tab and order only pick and sort from them, so switching either starts no new scan. While
 * a scan runs, the known printers and the finds both give way to a waiting line. A click on a row
 * hands its id and name to onChoose, and what follows is up to the caller.
 */
import { useQuery } from '@tanstack/react-query';
import { RefreshCw } from 'lucide-react';
import { useState } from 'react';
import { Button } from '@/components/ui/Button';
import { ListRow } from '@/components/ui/ListRow';
import { ModalDialog } from '@/components/ui/ModalDialog';
import { ResultLine } from '@/components/ui/ResultLine';
import { SegmentedChoice } from '@/components/ui/SegmentedChoice';
import { SelectField } from '@/components/ui/SelectField';
import { StateTag } from '@/components/ui/StateTag';
import { scanPrinters, type ScannedPrinter } from '@/printing/find-printers';
import { KnownPrinters, PrinterRows, type PickerProps } from './KnownPrinters';
import { ROLE_TITLES } from './role-titles';

type Order = 'signal' | 'name';
const SHOWN_SERVICES = 2;

/** What is in reach, the likely printers first. */
export function ScanDialog({ role, printers, onChoose, onClose }: PickerProps) {
  // The list opens on the likely printers; the other tab is the way to a printer that wasn't
  // recognised as one.
  const [tab, setTab] = useState<'printer' | 'all'>('printer');
  const [order, setOrder] = useState<Order>('signal');
  const {
    data: found = [],
    isFetching,
    error,
    refetch,
  } = useQuery({
    queryKey: ['scan-printer'],
    // With gcTime 0 the finds are dropped when the dialog closes, so opening it again doesn't show
    // devices that may have gone. Without retries a failed scan reports its error at once, and the
    // refresh button starts the next try.
    queryFn: () => scanPrinters(),
    gcTime: 0,
    retry: false,
  });
  // Kept apart from the shown list because its count stands on the tab even while all devices are
  // listed.
  const likely = found.filter(({ isLikelyPrinter }) => isLikelyPrinter);
  // toSorted makes a new array; sorting in place would reorder the data held in the query's cache.
  const shown = (tab === 'printer' ? likely : found).toSorted(order === 'signal' ? bySignal : byName);
  return (
    <ModalDialog
      role="dialog"
      title={`Pilih Printer — ${ROLE_TITLES[role]}`}
      closeLabel="Tutup"
      onClose={onClose}
      footer={
        <Button
          aria-label="Refresh Scan (tanpa tutup popup)"
          icon={<RefreshCw className="size-5 shrink-0" aria-hidden />}
          busy={isFetching && 'Scanning...'}
          onClick={() => void refetch()}
        >
          Refresh Scan
        </Button>
      }
    >
      <SegmentedChoice
        label="Perangkat"
        value={tab}
        onChange={setTab}
        options={[
          { id: 'printer', label: `Printer Terdeteksi (${likely.length})` },
          { id: 'all', label: `Semua Perangkat (${found.length})` },
        ]}
      />
      <SelectField
        label="Urutan"
        hideLabel
        value={order}
        onChange={setOrder}
        options={[
          { value: 'signal', label: 'Urut: Sinyal Terkuat' },
          { value: 'name', label: 'Urut: Alfabet' },
        ]}
      />
      <ResultLine error={error && (error.message || 'Gagal scan printer')} />
      {isFetching ? (
        <p role="status" className="py-4 text-center text-tinta-2">
          Sedang scan... (5 detik)
        </p>
      ) : (
        <>
          <KnownPrinters
            printers={printers}
            found={found.map(({ deviceId }) => deviceId)}
            onChoose={onChoose}
          />
          {shown.length === 0 ? (
            <p className="py-4 text-center text-tinta-2">Tidak ada perangkat pada tab ini</p>
          ) : (
            <PrinterRows>
              {shown.map((device) => (
                <ListRow
                  key={device.deviceId}
                  title={device.name ?? 'Unknown'}
                  tag={device.isLikelyPrinter && <StateTag state="baik">Printer</StateTag>}
                  detail={`${device.transport.toUpperCase()} • ${device.deviceId} • ${signalText(device)}`}
                  onClick={() => onChoose({ id: device.deviceId, name: device.name })}
                />
              ))}
            </PrinterRows>
          )}
        </>
      )}
    </ModalDialog>
  );
}

/**
 * Five services give the first two and "+3". With none, the joined text is empty and a dash takes
 * its place, while more is -2 and adds nothing.
 */
function signalText({ rssi, uuids }: ScannedPrinter): string {
  const more = uuids.length - SHOWN_SERVICES;
  const services = uuids.slice(0, SHOWN_SERVICES).join(', ').toUpperCase();
  return `RSSI: ${rssi === null ? '-' : `${rssi} dBm`} • Service: ${services || '-'}${more > 0 ? ` +${more}` : ''}`;
}

/**
 * Strongest first: -40 against -70 gives -70 + 40 = -30, so the -40 device leads. A missing
 * reading counts as -999 and sinks to the end; equal readings give 0 and leave it to the name.
 */
function bySignal(a: ScannedPrinter, b: ScannedPrinter): number {
  return (b.rssi ?? -999) - (a.rssi ?? -999) || byName(a, b);
}

/**
 * Case and outer spaces don't count, and a device without a name compares as empty text. Equal
 * names fall back to the id, so that two printers of the same model keep their order from scan to
 * scan.
 */
function byName(a: ScannedPrinter, b: ScannedPrinter): number {
  const nameOf = ({ name }: ScannedPrinter) => (name ?? '').trim().toLowerCase();
  return nameOf(a).localeCompare(nameOf(b), 'id-ID') || a.deviceId.localeCompare(b.deviceId);
}
