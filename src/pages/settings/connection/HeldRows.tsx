import { withCapital } from '@/lib/text';
import { formatDateTime } from '@/lib/time';
import {
  describeTableCounts,
  explainLocalRejection,
  sumCounts,
  tableLabel,
} from '@/sync/ground/held-rows-texts';
import type { PullHoldStatus } from '@/sync/pull/held-rows';
import { TroubleBox, TroubleRow } from './TroubleBox';

/** What the last pull couldn't take in, or not whole. */
export function HeldRows({
  held: { ditolak, tanpaEmail, ditahan, dilepas, pada },
}: {
  held: PullHoldStatus;
}) {
  const [waiting, loosened] = [sumCounts(ditahan), sumCounts(dilepas)];
  if (ditolak.length + tanpaEmail + waiting + loosened === 0) return null;
  const notes = [
    tanpaEmail > 0 &&
      `${tanpaEmail} akun staf dari pusat masuk tanpa email karena emailnya sama dengan akun lain yang sudah ada di perangkat ini. Akun itu tetap bisa masuk dengan PIN. Ubah salah satu emailnya di dasbor web atau di Manajemen Staf supaya keduanya lengkap.`,
    waiting > 0 &&
      `${waiting} baris dari pusat belum bisa masuk ke perangkat ini (${describeTableCounts(ditahan)}). Datanya merujuk data lain yang tidak ada, misalnya meja di ruangan yang sudah dihapus. Data lain tetap masuk dan sinkron tetap berjalan. Periksa data ini di dasbor web.`,
    loosened > 0 &&
      `${loosened} data masuk tanpa kategori atau dapur karena kategori atau dapurnya tidak ada: ${describeTableCounts(dilepas)}.`,
  ].filter((note) => note !== false);
  return (
    <TroubleBox
      title={
        ditolak.length > 0
          ? `${ditolak.length} data dari pusat ditolak perangkat ini dan ditahan`
          : 'Sebagian data dari pusat belum lengkap di perangkat ini'
      }
      explanation={
        ditolak.length > 0 &&
        'Data lain tetap masuk dan transaksi tetap terkirim. Periksa data ini di dasbor web. Selama pusat masih mengirimnya, perangkat mencobanya lagi tiap 30 menit dan saat aplikasi dibuka ulang.'
      }
      rows={ditolak}
      others="data lain"
      row={({ tabel, pesan, unit }) => (
        <TroubleRow
          name={withCapital(tableLabel(tabel))}
          detail={withCapital(explainLocalRejection(pesan, unit))}
        />
      )}
    >
      {notes.map((note) => (
        <p key={note} className="text-label">
          {note}
        </p>
      ))}
      {pada && <p className="text-kecil text-tinta-2">Tarikan {formatDateTime(pada)}</p>}
    </TroubleBox>
  );
}
