/*
 * Asks why a production batch is cancelled and hands that to `cancelProductionBatch`. The sync
 * status and the connection choose the explanation on top. `useSave` runs the call, keeps its
 * error for the notice and passes the resulting place to the toast before the dialog closes. When
 * the call fails with `StokMinusBatalError`, the dialog stays open and the next press repeats the
 * cancellation with `paksa` set.
 */
import { useState } from 'react';
import { Button } from '@/components/ui/Button';
import { ModalDialog } from '@/components/ui/ModalDialog';
import { Notice } from '@/components/ui/Notice';
import { TextArea } from '@/components/ui/TextField';
import { showToast } from '@/components/ui/Toast';
import { useSave } from '@/components/use-save';
import { formatQtyUnit } from '@/lib/money/quantity';
import { formatDay } from '@/lib/time';
import { MAX_BATCH_CANCEL_REASON_LENGTH, StokMinusBatalError } from '@/services/stock/batch-void';
import { cancelProductionBatch } from '@/services/stock/cancel-production';
import type { BatchStatus, BatchSyncStatus, ProductionBatchRow } from '@/services/stock/production-history';
import { PESAN_BATCH_HANYA_DI_PUSAT } from '@/services/stock/void-batch-on-server';

/**
 * Keyed by the value `cancelProductionBatch` resolves with, so another place of cancellation needs
 * its own sentence here.
 */
const DONE = {
  pusat: 'Batch dibatalkan dan tercatat di pusat',
  lokal: 'Batch dibatalkan di perangkat ini (tidak pernah sampai ke pusat)',
};

export function CancelBatchDialog({
  batch,
  state,
  connected,
  userId,
  onClose,
}: {
  batch: ProductionBatchRow;
  state: BatchSyncStatus;
  connected: boolean;
  userId: string;
  onClose: () => void;
}) {
  const [reason, setReason] = useState('');
  /** What was made is used up in part, and who cancels knows that now. */
  const [isForced, setForced] = useState(false);
  const cancelling = useSave(
    async () => {
      try {
        return await cancelProductionBatch({
          productionId: batch.id,
          alasan: reason,
          userId,
          paksa: isForced,
        });
      } catch (error) {
        // The error is thrown on after the flag is set, because `useSave` must see the failure:
        // swallowed here, it would count as success, show a toast and close the dialog. Nothing
        // sets the flag back, so it stays until the dialog unmounts, even if the reason is edited.
        if (error instanceof StokMinusBatalError) setForced(true);
        throw error;
      }
    },
    {
      fallback: 'Gagal membatalkan batch',
      onDone: (place) => {
        showToast(DONE[place]);
        onClose();
      },
    },
  );
  const { output_material_name: name, production_date: date, output_qty: qty, output_unit: unit } = batch;
  return (
    <ModalDialog
      title="Batalkan batch"
      message={`${name ?? 'Batch'} · ${formatDay(date)} · hasil ${formatQtyUnit(qty, unit)}`}
      closeLabel="Tutup"
      busy={cancelling.busy}
      onClose={onClose}
      footer={
        <Button
          kind="hapus"
          disabled={!reason.trim()}
          busy={cancelling.busy && 'Memproses...'}
          onClick={() => cancelling.save()}
        >
          {isForced ? 'Batalkan tetap' : 'Batalkan batch'}
        </Button>
      }
    >
      <p className="text-label">{explanationOf(state.status, connected)}</p>
      {connected && state.alasan && <p className="text-label font-tegas text-awas">{state.alasan}</p>}
      <TextArea
        label="Alasan pembatalan (wajib)"
        placeholder="Contoh: salah timbang gula"
        rows={3}
        maxLength={MAX_BATCH_CANCEL_REASON_LENGTH}
        value={reason}
        onChange={setReason}
      />
      {cancelling.error && <Notice tone="bahaya">{cancelling.error}</Notice>}
    </ModalDialog>
  );
}

/**
 * The connection is tested before the status, so an `antre` batch reads as a local cancellation
 * when not connected, but as send first, then cancel, when connected. Being connected does not
 * mean being online: two of the connected texts still ask for internet. Any status other than
 * `tertahan` and `antre` falls through to the last text.
 */
function explanationOf(status: BatchStatus, connected: boolean): string {
  if (!connected) {
    return status === 'di_pusat'
      ? PESAN_BATCH_HANYA_DI_PUSAT
      : 'Perangkat ini tidak tersambung ke pusat, jadi pembatalannya berlaku di perangkat ini. Stok dikembalikan seperti sebelum batch dicatat.';
  }
  if (status === 'tertahan') {
    return 'Batch ini tidak pernah sampai ke pusat, jadi pembatalannya hanya berlaku di perangkat ini. Stok di perangkat ini dikembalikan seperti sebelum batch dicatat.';
  }
  return status === 'antre'
    ? 'Batch ini belum terkirim ke pusat. Aplikasi mengirimnya dulu, lalu membatalkannya di pusat supaya tercatat di laporan owner. Perangkat perlu tersambung ke internet.'
    : 'Pembatalan dicatat di pusat. Stok bahan masukan dikembalikan, hasil produksinya ditarik, dan biaya batch ini tidak lagi dipakai sebagai harga. Perangkat perlu tersambung ke internet.';
}
