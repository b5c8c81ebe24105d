import { useQuery } from '@tanstack/react-query';
import { useEffect, useEffectEvent, useState } from 'react';
import { showLastScreen } from '@/components/last-screen';
import { PinField } from '@/components/PinField';
import { Button } from '@/components/ui/Button';
import { ModalDialog } from '@/components/ui/ModalDialog';
import { ResultLine } from '@/components/ui/ResultLine';
import { PasswordField } from '@/components/ui/TextField';
import { useSave } from '@/components/use-save';
import { downloadWhatIsLeft, wayOfRescue } from '@/services/device/rescue';
import { useAppStore } from '@/stores/app.store';

/** The owner may still have to come, and guests wait meanwhile. */
const REMIND_AFTER_MS = 10 * 60_000;

/** In the place of the app once its data was deleted in the browser: each further sale would be lost, too. */
export function tellOfDeletion(): void {
  showLastScreen(<DataDeleted />);
}

function goOnSelling(): void {
  showLastScreen(null);
  setTimeout(tellOfDeletion, REMIND_AFTER_MS);
}

function DataDeleted() {
  const [password, setPassword] = useState('');
  const [ownerPin, setOwnerPin] = useState('');
  const { data: way } = useQuery({
    queryKey: ['cara-menyelamatkan'],
    queryFn: wayOfRescue,
    gcTime: 0,
  });
  const { save, busy, done, result, error } = useSave(() =>
    downloadWhatIsLeft(useAppStore.getState().outlet?.id ?? '', { password, ownerPin }),
  );
  const saveAtOnce = useEffectEvent(() => save());
  useEffect(() => {
    if (way === 'by-itself') saveAtOnce();
  }, [way]);
  const isSafe = done || way === 'not-needed';
  return (
    <ModalDialog
      aboveSheets
      title="Data Sorvena dihapus dari browser ini"
      message={messageFor(isSafe, result)}
      onClose={way === 'with-owner' && !done ? goOnSelling : undefined}
      closeLabel="Nanti"
      footer={
        <>
          {way !== 'not-needed' && (
            <Button kind={done ? 'garis' : 'aksi'} busy={busy && 'Mengunduh…'} onClick={() => save()}>
              {done ? 'Unduh lagi' : 'Unduh cadangan'}
            </Button>
          )}
          {isSafe && (
            <Button kind="aksi" onClick={() => location.reload()}>
              Buka lagi Sorvena
            </Button>
          )}
        </>
      }
    >
      {way === 'with-owner' && !done && (
        <>
          <PasswordField
            label="Sandi untuk cadangan ini (huruf dan angka, min 8)"
            value={password}
            onChange={setPassword}
          />
          <PinField label="PIN owner" value={ownerPin} onChange={setOwnerPin} />
        </>
      )}
      <ResultLine error={error} />
    </ModalDialog>
  );
}

function messageFor(isSafe: boolean, file: string | undefined): string {
  if (!isSafe) {
    return 'Semua data masih ada selama halaman ini terbuka. Unduh cadangannya sebelum menutup atau memuat ulang halaman ini.';
  }
  return file
    ? `Cadangannya ada di folder Unduhan: ${file}. Buka lagi Sorvena, masuk seperti di tablet baru, lalu pulihkan berkas itu di Backup & Restore.`
    : 'Tablet ini belum punya data sendiri, jadi tidak ada yang hilang.';
}
