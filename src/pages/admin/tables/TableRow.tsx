/*
 * Draws one table as a list item with its badge, seats, state and buttons. The floor's status
 * codes are folded into three words, so 'nanti' reads as 'Tersedia' just like 'kosong', and
 * 'menunggu_bayar' as 'Terisi'. The badge still gets the full code. A status code added to the
 * type without a word here fails the type check.
 */
import { QrCode } from 'lucide-react';
import { Button } from '@/components/ui/Button';
import type { FloorStatusCode } from '@/lib/floor/table-status';
import { TableBadge } from '@/pages/kasir/floor/TableBadge';
import type { ChoosableTable } from '@/services/floor/tables.service';
import { useAppStore } from '@/stores/app.store';

/** Whoever is asked for a table needs no more than this. */
const STATE_WORDS = {
  kosong: 'Tersedia',
  nanti: 'Tersedia',
  dipesan: 'Reservasi',
  telat: 'Reservasi',
  menunggu_dp: 'Reservasi',
  menunggu_bayar: 'Terisi',
  terisi: 'Terisi',
} as const satisfies Record<FloorStatusCode, string>;

export function TableRow({
  table,
  code,
  isEditable,
  onQr,
  onEdit,
  onDelete,
}: {
  table: ChoosableTable;
  /** What the plan shows of it. */
  code: FloorStatusCode;
  /**
   * Governs only the edit and delete buttons; the QR button is drawn either way.
   */
  isEditable: boolean;
  onQr: () => void;
  onEdit: () => void;
  onDelete: () => void;
}) {
  // Selects a boolean and not the mode itself, so the row redraws only when this answer flips. Any
  // mode but 'online' disables the QR button and changes its title to say why.
  const isOnline = useAppStore((state) => state.mode === 'online');
  return (
    <li className="flex min-h-16 items-center gap-1 border-t border-garis py-2 pr-2 pl-4 lebar:odd:border-r">
      <TableBadge number={table.table_number} code={code} />
      <p className="min-w-0 flex-1 pl-2 text-label">
        {table.capacity} orang
        <span className="block text-tinta-2">{STATE_WORDS[code]}</span>
      </p>
      <Button
        kind="polos"
        size="sedang"
        icon={<QrCode className="size-5 max-tegak:hidden" aria-hidden />}
        disabled={!isOnline}
        title={isOnline ? 'Lihat QR self-order' : 'QR memerlukan mode online'}
        className="px-3! disabled:bg-transparent! disabled:inset-ring-0"
        onClick={onQr}
      >
        QR
      </Button>
      {isEditable && (
        <>
          <Button kind="polos" size="sedang" className="px-3!" onClick={onEdit}>
            Edit
          </Button>
          <Button kind="polos" size="sedang" className="px-3!" onClick={onDelete}>
            Hapus
          </Button>
        </>
      )}
    </li>
  );
}
