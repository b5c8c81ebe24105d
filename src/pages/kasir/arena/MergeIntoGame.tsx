import { useState } from 'react';
import { FormSheet } from '@/components/ui/FormSheet';
import { useSave } from '@/components/use-save';
import type { ArenaSession } from '@/lib/arena/records';
import { billDisplayName } from '@/lib/order/bill-search';
import { picuSinkronSegera } from '@/lib/sync-request';
import { currentUserId } from '@/stores/auth.store';
import type { BillMergeChoice } from '@/services/bills/merge-bills';
import { CafeBillPicker, isChoiceComplete } from './CafeBillPicker';

/** Another unpaid bill joins the game's, so that the guest pays once. */
export function MergeIntoGame({
  session: { id, unit_nama: unitName, tamu_nama: guest = '' },
  onJoined,
  onClose,
}: {
  session: ArenaSession;
  onJoined: (news: string) => void;
  onClose: () => void;
}) {
  const [choice, setChoice] = useState<BillMergeChoice | null>(null);
  const saving = useSave(
    async () => {
      if (!choice) throw new Error('Pilih bill yang digabung.');
      const { gabungArenaKeArena, gabungKeBillArena, periksaGabungKeArena } =
        await import('@/services/bills/arena-bills');
      if (choice.kartu.arenaSesiId) await gabungArenaKeArena(id, choice, currentUserId());
      else {
        await periksaGabungKeArena(choice);
        await gabungKeBillArena(id, choice, currentUserId(), unitName);
      }
      picuSinkronSegera();
      const { arenaSesiId, mejaArena } = choice.kartu;
      const label = arenaSesiId ? (mejaArena ?? 'meja lain') : billDisplayName(choice.kartu);
      return `Bill ${label} sudah masuk ke bill ${unitName}.`;
    },
    {
      onDone: (news) => {
        onJoined(news);
        onClose();
      },
    },
  );
  return (
    <FormSheet
      isChoice
      title={`Gabung bill ke ${unitName}`}
      subtitle="Semua bill yang belum dibayar"
      saveLabel="Gabungkan"
      busyLabel="Memproses…"
      disabled={!isChoiceComplete(choice)}
      saving={saving}
      onClose={onClose}
    >
      <CafeBillPicker guest={guest} sessionId={id} value={choice} onChange={setChoice} />
    </FormSheet>
  );
}
