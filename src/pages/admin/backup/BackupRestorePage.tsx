/*
 * Lays out the backup page and hands each panel the signed-in user and the current outlet.
 * Restoring starts in the file list and continues in the dialogs at the bottom; both work on the
 * one object from `useRestore`, which is why that hook is called here. The database copy and the
 * emptying of an outlet are rendered for an active owner, the latter just when an outlet is known.
 */
import { useState } from 'react';
import { Button } from '@/components/ui/Button';
import { Panel } from '@/components/ui/Panel';
import { Screen } from '@/components/ui/Screen';
import { isActiveOwner } from '@/lib/people/hak-akses';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';
import { AutoBackupPanel } from './AutoBackupPanel';
import { BackupFileList } from './BackupFileList';
import { BackupPasswordPanel } from './BackupPasswordPanel';
import { BackupStatus } from './BackupStatus';
import { DatabaseCopyPanel } from './DatabaseCopyPanel';
import { ManualBackupPanel } from './ManualBackupPanel';
import { OutletResetDialog } from './OutletResetDialog';
import { RestoreDialogs } from './RestoreDialogs';
import { useRestore } from './use-restore';

/** Whether the business's data would survive this tablet, and the way back when it hasn't. */
export function BackupRestorePage() {
  const user = useAuthStore((state) => state.currentUser);
  const outlet = useAppStore((state) => state.outlet);
  // The reset dialog is mounted while this is true, so each opening begins again from its first
  // step with empty fields.
  const [isClearing, setClearing] = useState(false);
  // Hooks can't be called conditionally, so this one runs before the user check and gets empty ids
  // while user or outlet is missing.
  const restore = useRestore(outlet?.id ?? '', user?.id ?? '');
  // From here on a user is certain, and the panels below can take `user.id` without a fallback.
  if (!user) return null;
  const isOwner = isActiveOwner(user);
  return (
    <Screen>
      <BackupStatus />
      <BackupPasswordPanel userId={user.id} outletId={outlet?.id ?? ''} isOwner={isOwner} />
      <ManualBackupPanel userId={user.id} outletId={outlet?.id} />
      <BackupFileList userId={user.id} onRestore={restore.start} />
      <AutoBackupPanel userId={user.id} />
      {isOwner && <DatabaseCopyPanel userId={user.id} />}
      {isOwner && outlet && (
        <Panel title="Kosongkan Data Outlet">
          <div className="flex flex-col gap-3">
            <p className="text-label text-tinta-2">
              Menghapus semua transaksi {outlet.name || 'outlet ini'}: penjualan, kas, stok dan pembelian.
              Menu, bahan, staf dan pengaturan tetap. Biasanya dipakai sebelum mulai berjualan sungguhan,
              sesudah masa mencoba aplikasi.
            </p>
            <Button className="self-start" onClick={() => setClearing(true)}>
              Kosongkan Data Outlet
            </Button>
          </div>
        </Panel>
      )}
      {isClearing && outlet && (
        <OutletResetDialog outletId={outlet.id} outletName={outlet.name} onClose={() => setClearing(false)} />
      )}
      <RestoreDialogs restore={restore} />
    </Screen>
  );
}
