import { useQuery } from '@tanstack/react-query';
import { Button } from '@/components/ui/Button';
import { useQuestion } from '@/components/use-question';
import { remainingSamplesQuery } from '@/services/device/connection.queries';
import { sampleCleanupMessage } from '@/services/device/sample-cleanup';
import { clearMenuOfSamples, countSoldSamples } from '@/services/device/sold-samples';
import { useAppStore } from '@/stores/app.store';
import { leaveSamplePrices } from '@/stores/new-data';
import { TroubleBox } from './TroubleBox';
import type { ScreenTask } from './use-screen-task';

/** What a connected tablet can't send; on one that works by itself people may be selling it. */
export function SampleDataBox({ task }: { task: ScreenTask }) {
  const isLinked = useAppStore((state) => state.settings.sync_server_ready === '1');
  const { data: remaining = 0, refetch } = useQuery(remainingSamplesQuery);
  const { ask, question } = useQuestion();
  if (remaining === 0) return null;
  const clean = async () => {
    const sold = isLinked ? 0 : await countSoldSamples();
    const goesToo =
      sold === 0 ||
      (await ask({
        danger: true,
        title: `Hilangkan juga ${sold} menu contoh yang sudah terjual?`,
        message: 'Penjualannya tetap tercatat. Yang dipertahankan tetap tampil di kasir.',
        confirmLabel: 'Ya, hilangkan semua',
        cancelLabel: 'Pertahankan yang terjual',
      }));
    const report = await clearMenuOfSamples({ keepsSold: !goesToo });
    await refetch();
    await leaveSamplePrices().catch(() => undefined);
    return sampleCleanupMessage(isLinked ? report : { ...report, notaTerdampak: 0 });
  };
  const where = isLinked
    ? 'Pusat tidak mengenalnya, jadi daftar menu di HP ini berbeda dari HP lain, dan nota yang memakainya akan ditolak pusat.'
    : 'Semuanya tampil di kasir di antara menu Anda sendiri.';
  return (
    <TroubleBox
      title="Perangkat ini masih menyimpan data contoh bawaan"
      explanation={`${remaining} baris menu, kategori, dan modifier contoh dari pemasangan awal masih ada di sini. ${where} Membersihkannya tidak menghapus riwayat penjualan: yang masih dipakai nota hanya dinonaktifkan.`}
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
      {question}
    </TroubleBox>
  );
}
