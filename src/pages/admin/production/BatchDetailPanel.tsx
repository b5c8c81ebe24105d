/*
 * Shows one production batch with its cost, its yield and the materials used, and offers to cancel
 * it. The batch row comes from the parent, while the materials and the current status are queried
 * here by its id. Whether it counts as cancelled is read from the row; the queried status feeds
 * the chip, its reason and the cancel dialog. The panel only opens that dialog and passes it what
 * it needs.
 */
import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { QueryView } from '@/components/QueryView';
import { Amount } from '@/components/ui/Amount';
import { Button } from '@/components/ui/Button';
import { DetailPanel } from '@/components/ui/DetailPanel';
import { Notice } from '@/components/ui/Notice';
import { formatQtyUnit, typedAmountText } from '@/lib/money/quantity';
import { formatDateTime, formatDay } from '@/lib/time';
import {
  batchItemsQuery,
  batchStatusQuery,
  type ProductionBatchRow,
} from '@/services/stock/production-history';
import { useCanCancelBatch } from '@/stores/hak-akses';
import { BatchStatusChip } from './BatchStatusChip';
import { CancelBatchDialog } from './CancelBatchDialog';

export function BatchDetailPanel({
  batch,
  connected,
  userId,
  onClose,
}: {
  batch: ProductionBatchRow;
  /**
   * When false, the status and its reason are left out; the cancel button stays, and the dialog is
   * told of it.
   */
  connected: boolean;
  userId: string;
  onClose: () => void;
}) {
  const items = useQuery(batchItemsQuery(batch.id));
  // Undefined until the status has arrived. The chip and the dialog both wait for it, while the
  // rest of the panel doesn't.
  const { data: state } = useQuery(batchStatusQuery(batch.id));
  const mayCancel = useCanCancelBatch();
  const [isCancelling, setCancelling] = useState(false);
  // Taken from voided_at on the row, so the struck amount, the notice and the missing button don't
  // depend on the status query.
  const isCancelled = batch.voided_at !== null;
  // The button needs both the permission and a batch that still stands. If it is pressed before
  // the status has arrived, the dialog appears as soon as it does. The chip may render nothing for
  // an ordinary status, and empty:hidden then removes its box along with the gap. In the list a
  // unit cost of null and one of 0 are both marked as having no price. Subtotals are rounded for
  // display, 1250.4 to 1250, while the total in the heading is the batch's own total_cost and not
  // a sum of these lines.
  return (
    <DetailPanel
      title={batch.output_material_name ?? '(bahan terhapus)'}
      subtitle={`${formatDay(batch.production_date)} · hasil ${formatQtyUnit(batch.output_qty, batch.output_unit)}`}
      amount={<Amount value={batch.total_cost} size="judul" struck={isCancelled} />}
      onClose={onClose}
      footer={
        mayCancel &&
        !isCancelled && (
          <Button className="w-full text-bahaya" onClick={() => setCancelling(true)}>
            Batalkan batch
          </Button>
        )
      }
    >
      {isCancelled && (
        <Notice>
          Dibatalkan {formatDateTime(batch.voided_at, false)}
          {batch.voided_by_name && ` oleh ${batch.voided_by_name}`}
          {batch.void_reason && <span className="block">Alasan: {batch.void_reason}</span>}
          <span className="block">Stok bahan masukan sudah dikembalikan dan hasilnya ditarik.</span>
        </Notice>
      )}
      {!isCancelled && connected && state && (
        <div className="flex flex-col items-start gap-2 empty:hidden">
          <BatchStatusChip status={state.status} connected />
          {state.alasan && <p className="text-label font-tegas text-awas">{state.alasan}</p>}
        </div>
      )}
      {batch.notes && <p>{batch.notes}</p>}
      <section>
        <h3 className="font-tebal">Bahan dipakai</h3>
        <QueryView query={items} rows={3} empty={<p>—</p>}>
          {(rows) => (
            <ul>
              {rows.map((item) => (
                <li
                  key={item.id}
                  className="flex min-h-14 items-center justify-between gap-4 border-b border-garis py-2"
                >
                  <span className="min-w-0">
                    <span className="block font-tegas wrap-anywhere">{item.material_name}</span>
                    <span className="text-label text-tinta-2">
                      {typedAmountText(item)}
                      {!item.unit_cost && <span className="text-awas"> (belum ada harga)</span>}
                    </span>
                  </span>
                  <Amount value={Math.round(item.subtotal)} />
                </li>
              ))}
            </ul>
          )}
        </QueryView>
      </section>
      {isCancelling && state && (
        <CancelBatchDialog
          batch={batch}
          state={state}
          connected={connected}
          userId={userId}
          onClose={() => setCancelling(false)}
        />
      )}
    </DetailPanel>
  );
}
