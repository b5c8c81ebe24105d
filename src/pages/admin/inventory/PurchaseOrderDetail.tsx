import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { QueryView } from '@/components/QueryView';
import { Amount } from '@/components/ui/Amount';
import { Button } from '@/components/ui/Button';
import { DetailPanel } from '@/components/ui/DetailPanel';
import { LabelValueRow } from '@/components/ui/LabelValueRow';
import { Notice } from '@/components/ui/Notice';
import { TextField } from '@/components/ui/TextField';
import { showToast } from '@/components/ui/Toast';
import { useSave } from '@/components/use-save';
import { isSuperior } from '@/lib/people/hak-akses';
import { formatRupiah } from '@/lib/money/money';
import { formatQtyUnit } from '@/lib/money/quantity';
import { sinkronSedangBerjalan } from '@/lib/sync-request';
import { formatDay } from '@/lib/time';
import {
  cancelPurchaseOrder,
  MAX_CANCEL_REASON,
  PESAN_PEMBELIAN_SUDAH_DIKIRIM,
} from '@/services/stock/cancel-purchase';
import { purchaseOrderQuery } from '@/services/stock/purchases';
import { useAuthStore } from '@/stores/auth.store';

const KEPT_PRICES_SHOWN_MS = 12_000;

export function PurchaseOrderDetail({ id, onClose }: { id: string; onClose: () => void }) {
  const read = useQuery(purchaseOrderQuery(id));
  const mayCancel = useAuthStore((state) => isSuperior(state.currentUser, state.permissions));
  if (!read.data) {
    return (
      <DetailPanel title="Detail Pembelian" onClose={onClose}>
        <QueryView query={read} rows={3} />
      </DetailPanel>
    );
  }
  const purchase = read.data;
  const { dibatalkan_pada: cancelledAt, alasan_batal: reason } = purchase;
  const isSent = purchase.synced_at !== null || Boolean(purchase.pernah_dikirim);
  return (
    <DetailPanel
      title="Detail Pembelian"
      amount={<Amount value={purchase.total_amount} size="judul" struck={cancelledAt !== null} />}
      onClose={onClose}
    >
      <dl className="flex flex-col gap-1">
        <LabelValueRow label="Supplier" value={purchase.supplier_name} />
        <LabelValueRow label="Tanggal" value={formatDay(purchase.purchase_date)} />
        {purchase.invoice_number && <LabelValueRow label="No. Nota" value={purchase.invoice_number} />}
        {purchase.notes && <LabelValueRow label="Catatan" value={purchase.notes} />}
      </dl>
      <section>
        <h3 className="font-tebal">Item</h3>
        <ul>
          {purchase.items.map((item) => (
            <li
              key={item.id}
              className="flex min-h-14 items-center justify-between gap-4 border-b border-garis py-2"
            >
              <span className="min-w-0">
                <span className="block font-tegas wrap-anywhere">{item.material_name}</span>
                <span className="text-label text-tinta-2">
                  {formatQtyUnit(item.quantity, item.material_unit)} × {formatRupiah(item.unit_cost)}
                </span>
              </span>
              <Amount value={item.total_cost} />
            </li>
          ))}
        </ul>
      </section>
      {cancelledAt !== null && (
        <Notice>
          Dibatalkan{reason && `: ${reason}`}. Stok, hutang dan harga bahannya sudah dikembalikan.
        </Notice>
      )}
      {cancelledAt === null && mayCancel && isSent && (
        <Notice>Salah catat? {PESAN_PEMBELIAN_SUDAH_DIKIRIM}</Notice>
      )}
      {cancelledAt === null && mayCancel && !isSent && <CancelBox id={id} onClose={onClose} />}
    </DetailPanel>
  );
}

function CancelBox({ id, onClose }: { id: string; onClose: () => void }) {
  const userId = useAuthStore((state) => state.currentUser?.id ?? '');
  const [reason, setReason] = useState('');
  const cancelling = useSave(
    () => cancelPurchaseOrder({ poId: id, userId, alasan: reason, sinkronBerjalan: sinkronSedangBerjalan() }),
    {
      fallback: 'Pembatalan gagal.',
      onDone: ({ hargaTetap }) => {
        onClose();
        if (hargaTetap.length === 0) return showToast('Pembelian dibatalkan.');
        showToast(
          `Pembelian dibatalkan. Harga ${hargaTetap.join(', ')} tidak bisa dikembalikan otomatis karena belum ada pembelian lain. Periksa harganya di Bahan Baku.`,
          { ms: KEPT_PRICES_SHOWN_MS },
        );
      },
    },
  );
  return (
    <section className="flex flex-col gap-3 rounded-kartu bg-baki p-4">
      <p className="text-label">
        Salah catat, misalnya harga salah ketik? Batalkan lalu catat ulang yang benar. Stoknya dikurangi lagi
        dan harga bahannya kembali ke harga pembelian terakhir yang tidak dibatalkan.
      </p>
      <TextField
        label="Alasan pembatalan"
        autoComplete="off"
        maxLength={MAX_CANCEL_REASON}
        error={cancelling.error}
        value={reason}
        onChange={setReason}
      />
      <Button
        kind="hapus"
        disabled={reason.trim().length < 3}
        busy={cancelling.busy && 'Membatalkan...'}
        onClick={() => cancelling.save()}
      >
        Batalkan pembelian
      </Button>
    </section>
  );
}
