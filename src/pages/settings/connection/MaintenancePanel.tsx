import { useState, type ReactNode } from 'react';
import { Button } from '@/components/ui/Button';
import { Panel } from '@/components/ui/Panel';
import { useAppStore } from '@/stores/app.store';
import { useCanDeleteLocalData } from '@/stores/hak-akses';
import { resetSync } from '@/sync/reset-sync';
import { FullReset } from './FullReset';
import { LocalDeletion } from './LocalDeletion';
import type { ScreenTask } from './use-screen-task';

/** What nobody needs on a good day, each with what it does. */
export function MaintenancePanel({ outletId, task }: { outletId: string; task: ScreenTask }) {
  const mayDelete = useCanDeleteLocalData();
  const setMode = useAppStore((state) => state.setMode);
  const [open, setOpen] = useState<'data' | 'tablet' | null>(null);
  const reset = async () => {
    await resetSync();
    await setMode('offline');
    return 'Sinkronisasi direset. Mode offline aktif.';
  };
  return (
    <Panel title="Pemeliharaan Data">
      <div className="flex flex-col gap-4">
        <Tool text="Tablet kembali ke mode offline. Saat online lagi, semua transaksi perangkat ini dikirim ulang; pusat tidak mencatatnya dua kali.">
          <Button disabled={task.busy} onClick={() => task.run(reset)}>
            Reset Sinkronisasi
          </Button>
        </Tool>
        {mayDelete && (
          <>
            <Tool text="Untuk tablet yang datanya kacau: transaksi di sini dihapus, lalu ditarik lagi dari pusat sesudah tablet didaftarkan ulang.">
              <Button className="text-bahaya" onClick={() => setOpen('data')}>
                Hapus Semua Data Lokal
              </Button>
            </Tool>
            <Tool text="Untuk tablet yang pindah ke usaha lain: isinya kembali seperti baru dipasang.">
              <Button className="text-bahaya" disabled={task.busy} onClick={() => setOpen('tablet')}>
                Reset Penuh Tablet
              </Button>
            </Tool>
          </>
        )}
      </div>
      {open === 'data' && <LocalDeletion outletId={outletId} onClose={() => setOpen(null)} />}
      {open === 'tablet' && <FullReset outletId={outletId} onClose={() => setOpen(null)} />}
    </Panel>
  );
}

function Tool({ text, children }: { text: string; children: ReactNode }) {
  return (
    <div className="flex flex-col items-start gap-2">
      {children}
      <p className="text-label text-tinta-2">{text}</p>
    </div>
  );
}
