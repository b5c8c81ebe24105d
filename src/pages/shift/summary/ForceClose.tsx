import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { Button } from '@/components/ui/Button';
import { Notice } from '@/components/ui/Notice';
import { RupiahInput } from '@/components/ui/RupiahInput';
import { useSave } from '@/components/use-save';
import { useWithApproval } from '@/components/use-with-approval';
import { formatRupiah } from '@/lib/money/money';
import { formatDateTime } from '@/lib/time';
import { isDrawerCountStale } from '@/services/cash/drawer-count';
import { drawerDeviceLabel } from '@/services/cash/other-device-drawer';
import { drawerCountQuery, otherDeviceOfQuery } from '@/services/cash/shift.queries';
import { closeShift } from '@/services/shift/close-shift';
import { currentUserId } from '@/stores/auth.store';

/** For a drawer whose cashier can't close it any more. */
export function ForceClose({ shiftId, expectedCash }: { shiftId: string; expectedCash: number }) {
  const { data: count } = useQuery(drawerCountQuery(shiftId));
  const { data: elsewhere } = useQuery(otherDeviceOfQuery(shiftId));
  const [isOpen, setOpen] = useState(false);
  const [cash, setCash] = useState('');
  const { withApproval, pinPad } = useWithApproval();
  const closing = useSave(
    async () => {
      if (cash === '') throw new Error('Masukkan jumlah kas aktual yang valid.');
      await withApproval((approvedBy) =>
        closeShift({
          shiftId,
          closingCashActual: Number(cash),
          notes: 'Force-close oleh admin',
          userId: currentUserId(),
          forceCloseWithOpenOrders: true,
          alasanWaris: 'Laci ditutup paksa oleh atasan',
          approvedBy,
        }),
      );
    },
    { fallback: 'Shift gagal ditutup.', onDone: () => setOpen(false) },
  );
  return (
    <section className="flex flex-col gap-3 rounded-kartu bg-awas-muda p-4">
      <h2 className="text-judul font-tebal text-awas">Shift Belum Ditutup</h2>
      <p className="text-label">
        Tutup paksa shift ini (admin override). Pastikan jumlah kas sudah dihitung.
        {count &&
          ` Kasir sudah mengunci hitungan ${formatRupiah(count.amount)} pada ${formatDateTime(count.at)}.${
            isDrawerCountStale(count, expectedCash)
              ? ' Sesudah itu masih ada uang masuk atau keluar laci, jadi hitungan itu tidak lagi cocok dengan isi laci.'
              : ''
          } Angka lain yang Anda isi tercatat sebagai koreksi atasan.`}
      </p>
      {elsewhere && (
        <p className="font-tegas">
          Laci ini dibuka di {drawerDeviceLabel(elsewhere)}. Bila tablet itu masih dipakai, tutup di sana:
          penjualan yang belum dikirimnya tidak ikut terhitung di sini.
        </p>
      )}
      {isOpen ? (
        <>
          <RupiahInput
            label="Jumlah kas aktual"
            placeholder="Jumlah kas aktual (Rp)"
            value={cash}
            onChange={setCash}
          />
          {closing.error && <Notice tone="bahaya">{closing.error}</Notice>}
          <div className="flex gap-3">
            <Button className="flex-1" disabled={closing.busy} onClick={() => setOpen(false)}>
              Batal
            </Button>
            <Button
              kind="hapus"
              className="flex-1"
              disabled={cash === ''}
              busy={closing.busy && 'Menutup...'}
              onClick={() => closing.save()}
            >
              Konfirmasi Tutup
            </Button>
          </div>
        </>
      ) : (
        <Button onClick={() => setOpen(true)}>Tutup Paksa Shift</Button>
      )}
      {pinPad}
    </section>
  );
}
