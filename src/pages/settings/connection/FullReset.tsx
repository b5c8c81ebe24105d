import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { showLastScreen } from '@/components/last-screen';
import { QueryView } from '@/components/QueryView';
import { TypedWord } from '@/components/TypedWord';
import { Button } from '@/components/ui/Button';
import { ModalDialog } from '@/components/ui/ModalDialog';
import { Notice } from '@/components/ui/Notice';
import { ProgressBar } from '@/components/ui/ProgressBar';
import { ResultLine } from '@/components/ui/ResultLine';
import { useAct } from '@/components/use-act';
import { useSave } from '@/components/use-save';
import { canShareFiles, shareSavedFile } from '@/services/device/backup-files';
import { resetPenuh } from '@/services/device/reset-perangkat.service';
import { hitungBelumTerkirim } from '@/services/device/unsent-counts';
import { useAuthStore } from '@/stores/auth.store';
import { forgetDrafts } from '@/stores/drafts.store';
import { restartEmptied } from '@/stores/new-data';

const SURE_WORD = 'RESET';

type Result = Awaited<ReturnType<typeof resetPenuh>>;

/** Makes the tablet ready for another business. */
export function FullReset({ outletId, onClose }: { outletId: string; onClose: () => void }) {
  const userId = useAuthStore((state) => state.currentUser?.id ?? '');
  const unsentRead = useQuery({
    queryKey: ['belum-terkirim-sebelum-reset'],
    queryFn: async () => (await hitungBelumTerkirim()).total,
    gcTime: 0,
  });
  const unsent = unsentRead.data ?? 0;
  const [word, setWord] = useState('');
  const [share, setShare] = useState(0);
  const { save, busy, error } = useSave(
    async () => {
      const result = await resetPenuh({ userId, outletId }, setShare);
      forgetDrafts();
      showLastScreen(<ResetDone result={result} />);
    },
    { fallback: 'Tablet belum direset. Coba lagi.' },
  );
  return (
    <ModalDialog
      title="Reset Penuh Tablet"
      onClose={onClose}
      busy={busy}
      footer={
        <Button
          kind="hapus"
          disabled={word !== SURE_WORD || unsentRead.data === undefined}
          busy={busy && 'Mereset...'}
          onClick={() => save()}
        >
          {unsent > 0 ? 'Cadangkan lalu Reset' : 'Reset Penuh'}
        </Button>
      }
    >
      <p className="font-tebal">Reset penuh mengembalikan tablet seperti baru dipasang.</p>
      <p>
        Semua data di tablet ini dihapus: akun, menu, bahan, transaksi dan pendaftarannya ke server. Data yang
        sudah terkirim tetap aman di pusat. Reset ini untuk tablet yang akan dipakai usaha lain; sesudahnya
        tablet didaftarkan dengan akun usaha yang baru.
      </p>
      <QueryView query={unsentRead} loading={null} />
      {unsent > 0 && (
        <Notice tone="awas">
          Masih ada {unsent} data yang belum terkirim ke pusat. Sebaiknya sinkronkan dulu. Bila tetap direset,
          data itu dicadangkan lebih dulu ke berkas cadangan dan hanya tersimpan di berkas itu. Sandi cadangan
          wajib sudah disetel di menu Backup & Restore.
        </Notice>
      )}
      <TypedWord word={SURE_WORD} value={word} onChange={setWord} />
      {busy && unsent > 0 && <ProgressBar label="Mencadangkan data" share={share} />}
      <ResultLine error={error} />
    </ModalDialog>
  );
}

/** The only way on is a new start: there is no account any more that could do anything here. */
function ResetDone({ result: { cadangan, belumTerkirim } }: { result: Result }) {
  const { act } = useAct();
  return (
    <ModalDialog
      aboveSheets
      title="Tablet sudah direset."
      footer={
        <Button kind="aksi" onClick={() => void restartEmptied()}>
          Buka Ulang Aplikasi
        </Button>
      }
    >
      {cadangan && (
        <Notice tone="awas">
          {belumTerkirim} data yang belum terkirim tersimpan di berkas cadangan {cadangan.lokasi}. Kirim
          berkas itu ke owner usaha lama sekarang. Berkas hanya bisa dibuka dengan sandi cadangan usaha lama.
        </Notice>
      )}
      {cadangan && canShareFiles() && (
        <Button onClick={() => act(() => shareSavedFile(cadangan))}>Bagikan Berkas Cadangan</Button>
      )}
      <p>Owner usaha lama sebaiknya mencabut perangkat ini di dasbor web, menu Perangkat.</p>
    </ModalDialog>
  );
}
