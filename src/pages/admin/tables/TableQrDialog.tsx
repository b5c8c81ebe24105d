/*
 * Shows a table's QR code on a card, with buttons to download or print it. The query supplies both
 * the picture for the card and the address that the two buttons pass on, so the footer and the
 * card wait for the same result. The buttons run through act, while an error of the query itself
 * appears as a notice in the dialog.
 */
import { useQuery } from '@tanstack/react-query';
import { Download, Printer } from 'lucide-react';
import { Button } from '@/components/ui/Button';
import { ModalDialog } from '@/components/ui/ModalDialog';
import { Notice } from '@/components/ui/Notice';
import { useAct } from '@/components/use-act';
import { messageOf } from '@/lib/message-of';
import { printTableQr, saveTableQrPng, tableQrQuery } from '@/services/floor/table-qr';
import type { ChoosableTable } from '@/services/floor/tables.service';
import { useAppStore } from '@/stores/app.store';

/** The card for the guests' table as it will be printed: black on white in both themes. */
export function TableQrDialog({ table, onClose }: { table: ChoosableTable; onClose: () => void }) {
  // Undefined while no outlet is set; the card's top line is then blank. Only printing is given
  // this name, the download takes just address and table number.
  const outletName = useAppStore((state) => state.outlet?.name);
  // Both can be set at once: after a failed refetch the query keeps its last data, and the notice
  // then stands above the card.
  const { data: code, error } = useQuery(tableQrQuery(table));
  const { act } = useAct();
  const number = table.table_number;
  return (
    <ModalDialog
      role="dialog"
      title={`QR Meja ${number}`}
      closeLabel="Tutup"
      onClose={onClose}
      footer={
        code && (
          <>
            <Button
              icon={<Download aria-hidden />}
              onClick={() => act(() => saveTableQrPng(code.address, number))}
            >
              Download
            </Button>
            <Button
              kind="aksi"
              icon={<Printer aria-hidden />}
              onClick={() => act(() => printTableQr(code.address, number, outletName))}
            >
              Print
            </Button>
          </>
        )
      }
    >
      {error && <Notice tone="bahaya">{messageOf(error)}</Notice>}
      {code && (
        <div className="flex flex-col items-center gap-1 rounded-tombol bg-alas-kode p-4 text-pada-alas-kode inset-ring inset-ring-garis-kuat">
          <p className="text-label">{outletName}</p>
          <p className="text-layar font-tebal">Meja {number}</p>
          <img src={code.picture} alt="QR Scan Order" className="size-56 max-w-full" />
          <p className="text-kecil">Scan untuk pesan langsung</p>
        </div>
      )}
    </ModalDialog>
  );
}
