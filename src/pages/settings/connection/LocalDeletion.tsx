import { useState } from 'react';
import { useNavigate } from 'react-router';
import { TypedWord } from '@/components/TypedWord';
import { Button } from '@/components/ui/Button';
import { ConfirmDialog } from '@/components/ui/ConfirmDialog';
import { ModalDialog } from '@/components/ui/ModalDialog';
import { ResultLine } from '@/components/ui/ResultLine';
import { useSave } from '@/components/use-save';
import { pathOf } from '@/lib/shell/screens';
import { deleteLocalData } from '@/services/device/reset-perangkat.service';
import { useAuthStore } from '@/stores/auth.store';
import { enterNewData } from '@/stores/new-data';

const SURE_WORD = 'HAPUS';

export function LocalDeletion({ outletId, onClose }: { outletId: string; onClose: () => void }) {
  const navigate = useNavigate();
  const userId = useAuthStore((state) => state.currentUser?.id ?? '');
  const [isSure, setSure] = useState(false);
  const [word, setWord] = useState('');
  const { save, busy, error } = useSave(
    async () => {
      await deleteLocalData({ userId, outletId });
      await enterNewData();
      await navigate(pathOf('login'), { replace: true });
    },
    { fallback: 'Data belum terhapus. Coba lagi.' },
  );
  if (!isSure) {
    return (
      <ConfirmDialog
        danger
        title="Hapus Semua Data Lokal"
        message="Tindakan ini menghapus seluruh transaksi, shift dan mutasi stok di perangkat ini lalu melepas perangkat ini dari server sehingga perlu didaftarkan ulang. Log audit tetap disimpan. Lanjutkan?"
        confirmLabel="Lanjutkan"
        onCancel={onClose}
        onConfirm={() => setSure(true)}
      />
    );
  }
  return (
    <ModalDialog
      title="Hapus Semua Data Lokal"
      onClose={onClose}
      busy={busy}
      footer={
        <Button
          kind="hapus"
          disabled={word !== SURE_WORD}
          busy={busy && 'Menghapus...'}
          onClick={() => save()}
        >
          Hapus Data
        </Button>
      }
    >
      <TypedWord word={SURE_WORD} value={word} onChange={setWord} />
      <ResultLine error={error} />
    </ModalDialog>
  );
}
