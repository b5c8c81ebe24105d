import { useQuery } from '@tanstack/react-query';
import { QueryView } from '@/components/QueryView';
import { Button } from '@/components/ui/Button';
import { formatRupiah } from '@/lib/money/money';
import { withCapital } from '@/lib/text';
import { formatDateTime } from '@/lib/time';
import { clearRejectedProposals } from '@/sync/pull/decisions';
import { explainLocalRejection, tableLabel } from '@/sync/ground/held-rows-texts';
import { MAYBE_SAME_MONEY } from '@/sync/ground/pending-money';
import { forgetRefusedSettings } from '@/sync/push/outlet-settings';
import { requeueFailedOrders, requeueFailedRows } from '@/sync/push/refusals';
import { stuckDataQuery } from '@/sync/stuck-data.queries';
import { HeldRows } from './HeldRows';
import { QuarantineBox } from './QuarantineBox';
import { SampleDataBox } from './SampleDataBox';
import { TroubleBox, TroubleRow } from './TroubleBox';
import type { ScreenTask } from './use-screen-task';

const STILL_REFUSED =
  'Bila tetap ditolak, perbaiki sebabnya dulu, atau minta owner memutuskannya di dasbor web, menu Rekonsiliasi.';

const day = (time: string | null) => (time ? formatDateTime(time, false) : '');
const joined = (...parts: (string | null | undefined | false)[]) => parts.filter(Boolean).join(' · ');

/** Every row that doesn't get through, in either direction. Draws nothing when all do. */
export function StuckData({ outletId, task }: { outletId: string; task: ScreenTask }) {
  const read = useQuery(stuckDataQuery(outletId));
  const { data } = read;
  if (!data) return <QueryView query={read} loading={null} />;
  const { proposals, pendingPulls, quarantine, failedOrders, held } = data;
  const settings = data.failedRows.filter(({ tabel }) => tabel === 'outlets');
  const failedRows = data.failedRows.filter(({ tabel }) => tabel !== 'outlets');
  const queued = (count: number, what: string) =>
    count > 0 ? `${count} ${what} diantre ulang. Ketuk Sync Sekarang.` : `Tidak ada ${what} tertahan.`;
  return (
    <>
      {failedOrders.length > 0 && (
        <TroubleBox
          title={`${failedOrders.length} nota berhenti dikirim ke pusat`}
          explanation="Pusat menolaknya berulang kali, jadi perangkat ini berhenti mencoba supaya tidak mengulang selamanya. Datanya tetap aman di sini."
          rows={failedOrders}
          others="nota lain"
          row={({ nomor, pembeli, waktu, alasan, total, isByQris }) => (
            <TroubleRow
              name={`#${nomor}`}
              aside={formatRupiah(total)}
              detail={joined(
                pembeli,
                day(waktu),
                withCapital(alasan ?? ''),
                isByQris === 1 && MAYBE_SAME_MONEY,
              )}
            />
          )}
        >
          <Button
            className="self-start"
            disabled={task.busy}
            onClick={() => task.run(async () => queued(await requeueFailedOrders(outletId), 'nota'))}
          >
            Coba Kirim Lagi
          </Button>
          <p className="text-label text-tinta-2">{STILL_REFUSED}</p>
        </TroubleBox>
      )}
      {failedRows.length > 0 && (
        <TroubleBox
          title={`${failedRows.length} baris berhenti dikirim ke pusat`}
          explanation="Bukan nota — biaya, produksi, transfer stok, atau usulan data master. Pusat menolaknya berulang kali, jadi perangkat ini berhenti mencoba. Datanya tetap aman di sini."
          rows={failedRows}
          others="baris lain"
          row={({ nama, gagal, alasan }) => (
            <TroubleRow
              name={withCapital(nama)}
              detail={joined(`${gagal}x ditolak`, withCapital(alasan ?? ''))}
            />
          )}
        >
          <Button
            className="self-start"
            disabled={task.busy}
            onClick={() => task.run(async () => queued(await requeueFailedRows(), 'baris'))}
          >
            Coba Kirim Lagi
          </Button>
          <p className="text-label text-tinta-2">{STILL_REFUSED}</p>
        </TroubleBox>
      )}
      {settings.length > 0 && (
        <TroubleBox
          title="Pengaturan outlet dari tablet ini tidak dipakai"
          explanation="Yang berlaku adalah pengaturan dari pusat. Bila perlu, ubah di dasbor web, menu Pengaturan."
          rows={settings}
          row={({ nama, alasan }) => <TroubleRow name={withCapital(nama)} detail={alasan} />}
        >
          <Button className="self-start" disabled={task.busy} onClick={() => task.run(forgetRefusedSettings)}>
            Mengerti
          </Button>
        </TroubleBox>
      )}
      {proposals.length > 0 && (
        <TroubleBox
          title={`${proposals.length} perubahan dari perangkat ini tidak disetujui`}
          explanation="Owner memilih versi pusat, jadi perubahan itu dibatalkan di sini. Data pusat yang sekarang tampil di layar."
          rows={proposals}
          row={({ nama, pada, catatan }) => (
            <TroubleRow name={withCapital(nama)} aside={day(pada)} detail={catatan} />
          )}
        >
          <Button
            className="self-start"
            disabled={task.busy}
            onClick={() => task.run(clearRejectedProposals)}
          >
            Mengerti
          </Button>
        </TroubleBox>
      )}
      {quarantine.length > 0 && <QuarantineBox groups={quarantine} task={task} />}
      {pendingPulls.length > 0 && (
        <TroubleBox
          title={`${pendingPulls.length} data dari pusat belum bisa masuk ke perangkat ini`}
          explanation="Isinya disimpan di perangkat ini dan dicoba lagi otomatis setiap sync, jadi tidak hilang. Bila jumlahnya tidak berkurang, hubungi kami dengan menyebut sebab di bawah."
          rows={pendingPulls}
          row={({ tabel, gagal, pesan, jenis, unit }) => (
            <TroubleRow
              name={withCapital(tableLabel(tabel))}
              aside={`dicoba ${gagal} kali`}
              detail={pesan && withCapital(jenis === 'baris' ? pesan : explainLocalRejection(pesan, unit))}
            />
          )}
        />
      )}
      {held && <HeldRows held={held} />}
      <SampleDataBox task={task} />
    </>
  );
}
