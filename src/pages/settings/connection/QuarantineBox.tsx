import { useState } from 'react';
import { Button } from '@/components/ui/Button';
import { formatRupiah } from '@/lib/money/money';
import { isActiveOwner } from '@/lib/people/hak-akses';
import { withCapital } from '@/lib/text';
import { formatDateTime } from '@/lib/time';
import { exportSheetsXlsx } from '@/reports/save-workbook';
import {
  exportQuarantineRows,
  ignoreQuarantineGroup,
  PESAN_KARANTINA_SUDAH_ADA,
  sendQuarantineGroup,
  type QuarantineGroup,
} from '@/services/device/quarantine-decisions';
import { useAuthStore } from '@/stores/auth.store';
import { tableLabel } from '@/sync/ground/held-rows-texts';
import { TroubleBox, TroubleRow } from './TroubleBox';
import type { ScreenTask } from './use-screen-task';

const FIRST = 20;
const DECIDED = { kirim: 'Dikirim ke pusat', abaikan: 'Diabaikan' } as const;

/** What was made here and not sent before the owner emptied the outlet: the owner decides on each. */
export function QuarantineBox({ groups, task }: { groups: readonly QuarantineGroup[]; task: ScreenTask }) {
  const user = useAuthStore((state) => state.currentUser);
  /** The group that has come back from the server meanwhile. */
  const [present, setPresent] = useState('');
  if (!user) return null;
  const undecided = groups.filter(({ keputusan }) => !keputusan).length;

  const send = (group: string, timpa: boolean) =>
    task.run(async () => {
      try {
        await sendQuarantineGroup(group, user.id, { timpa });
      } catch (error) {
        if (error instanceof Error && error.message === PESAN_KARANTINA_SUDAH_ADA) setPresent(group);
        throw error;
      }
      setPresent('');
      return 'Data dimasukkan lagi dan akan dikirim ke pusat. Ketuk Sync Sekarang.';
    });
  const ignore = (group: string) =>
    task.run(async () => {
      await ignoreQuarantineGroup(group, user.id);
      return 'Data diabaikan. Isinya tetap tersimpan di perangkat ini sebagai jejak.';
    });
  const exportAll = () =>
    task.run(async () => {
      const baris = (await exportQuarantineRows()) as Record<string, string>[];
      const saved = await exportSheetsXlsx(
        [{ nama: 'Karantina', baris }],
        `karantina-outlet-${Date.now()}`,
        user.id,
      );
      if (saved) return `Tersimpan: ${saved.lokasi}`;
    });

  return (
    <TroubleBox
      title={`${undecided > 0 ? undecided : 'Semua'} data dari sebelum outlet dikosongkan${undecided > 0 ? '' : ' sudah diputuskan'}`}
      explanation="Data ini dibuat di perangkat ini dan belum sampai ke pusat ketika owner mengosongkan outlet. Datanya disimpan di sini dan tidak dikirim otomatis. Owner memilih per data: kirim ke pusat sebagai data baru atau abaikan."
      rows={groups}
      first={FIRST}
      others="data lain, lihat berkas export"
      row={({ kelompok, tabel, nomor, total, waktu, dibuat, jumlahBaris, keputusan }) => (
        <>
          <TroubleRow
            name={nomor ? `#${nomor}` : withCapital(tableLabel(tabel))}
            aside={total !== null && formatRupiah(total)}
            detail={`${formatDateTime(waktu ?? dibuat, false)} · ${jumlahBaris} baris${keputusan ? ` · ${DECIDED[keputusan]}` : ''}`}
          />
          {!keputusan && !isActiveOwner(user) && <span className="block text-tinta-2">Menunggu owner</span>}
          {!keputusan && isActiveOwner(user) && (
            <span className="mt-2 flex flex-wrap gap-2">
              <Button size="sedang" disabled={task.busy} onClick={() => send(kelompok, false)}>
                Kirim ke pusat
              </Button>
              {present === kelompok && (
                <Button size="sedang" disabled={task.busy} onClick={() => send(kelompok, true)}>
                  Timpa
                </Button>
              )}
              <Button size="sedang" kind="polos" disabled={task.busy} onClick={() => ignore(kelompok)}>
                Abaikan
              </Button>
            </span>
          )}
        </>
      )}
    >
      <Button size="sedang" className="self-start" disabled={task.busy} onClick={exportAll}>
        Export ke Excel
      </Button>
    </TroubleBox>
  );
}
