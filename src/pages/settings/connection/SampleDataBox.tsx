import { useQuery } from '@tanstack/react-query';
import { Button } from '@/components/ui/Button';
import { remainingSamplesQuery } from '@/services/device/connection.queries';
import { cleanSampleData, sampleCleanupMessage } from '@/services/device/sample-cleanup';
import { TELL_OF_USED_DISHES } from '@/services/device/sold-samples';
import { useAppStore } from '@/stores/app.store';
import { leaveSamplePrices } from '@/stores/new-data';
import { TroubleBox } from './TroubleBox';
import type { ScreenTask } from './use-screen-task';

/** Only a connected tablet has anything against the examples: elsewhere people may sell them. */
export function SampleDataBox({ task }: { task: ScreenTask }) {
  const isLinked = useAppStore((state) => state.settings.sync_server_ready === '1');
  const { data: remaining = 0, refetch } = useQuery({ ...remainingSamplesQuery, enabled: isLinked });
  if (!isLinked || remaining === 0) return null;
  const clean = async () => {
    const report = await cleanSampleData(TELL_OF_USED_DISHES);
    await refetch();
    await leaveSamplePrices().catch(() => undefined);
    return sampleCleanupMessage(report);
  };
  return (
    <TroubleBox
      title="Perangkat ini masih menyimpan data contoh bawaan"
      explanation={`${remaining} baris menu, kategori, dan modifier contoh dari pemasangan awal masih ada di sini. Pusat tidak mengenalnya, jadi daftar menu di HP ini berbeda dari HP lain, dan nota yang memakainya akan ditolak pusat. Membersihkannya tidak menghapus riwayat penjualan: yang masih dipakai nota hanya dinonaktifkan.`}
      rows={[]}
      row={() => null}
    >
      <Button
        className="self-start"
        disabled={task.busy}
        busy={task.isRunning('contoh') && 'Membersihkan...'}
        onClick={() => task.run(clean, 'contoh')}
      >
        Bersihkan Data Contoh
      </Button>
    </TroubleBox>
  );
}
