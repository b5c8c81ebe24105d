/*
 * Lists the outlets and lets the user move to one, switch one on or off, or add one. Separate
 * queries supply the outlets, the main one, the one the tablet is bound to and whether a server is
 * connected. Entering and toggling each have their own handler, but their busy flags together lock
 * all rows, so neither can be started from a row while the other runs. Adding is offered only
 * without a server connection; with one, a notice is shown instead.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query';
import { useState } from 'react';
import { QueryView } from '@/components/QueryView';
import { AddButton } from '@/components/ui/AddButton';
import { FormSheet } from '@/components/ui/FormSheet';
import { Notice } from '@/components/ui/Notice';
import { Panel } from '@/components/ui/Panel';
import { TextField } from '@/components/ui/TextField';
import { useAct } from '@/components/use-act';
import { useSave } from '@/components/use-save';
import { TabScreen, type TabHead } from '@/pages/admin/TabScreen';
import { serverConnectedQuery } from '@/services/accounts/staff.queries';
import {
  allOutletsQuery,
  boundOutletQuery,
  createOutlet,
  mainOutletQuery,
  PESAN_OUTLET_BARU_DI_DASHBOARD,
  setOutletActive,
} from '@/services/settings/outlets.service';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';
import { enterOutlet } from '@/stores/new-data';
import { OutletRow } from './OutletRow';

export function OutletsTab({ head }: { head: TabHead }) {
  const cache = useQueryClient();
  const userId = useAuthStore((state) => state.currentUser?.id ?? '');
  const currentId = useAppStore((state) => state.outlet?.id);
  const outlets = useQuery(allOutletsQuery);
  const { data: mainId } = useQuery(mainOutletQuery);
  // Without a bound id every outlet is open to this tablet; with one, just the row that matches
  // it.
  const { data: boundId } = useQuery(boundOutletQuery);
  // Undefined until the query answers. That is why the markup compares with true and false: until
  // then neither the add button nor the notice appears.
  const { data: isLinked } = useQuery(serverConnectedQuery);
  // entering.busy tells that a move is running, and this id tells which row it belongs to. It
  // needs no clearing afterwards, because the rows read it together with busy.
  const [enteredId, setEnteredId] = useState<string | null>(null);
  const entering = useAct({ fallback: 'Gagal pindah outlet.' });
  const toggling = useAct({ fallback: 'Gagal.' });
  // The cache is invalidated only once enterOutlet has resolved: a rejected move skips it, and
  // doing it sooner could read the data of the outlet being left again. Awaiting it makes the
  // refetches of mounted queries part of the action.
  const enter = (id: string) => {
    setEnteredId(id);
    entering.act(async () => {
      await enterOutlet(id);
      // Much of what was read belongs to the outlet before.
      await cache.invalidateQueries();
    });
  };
  return (
    <TabScreen
      head={head}
      footer={
        isLinked === false && (
          <AddButton label="Tambah Outlet" form={(close) => <OutletForm userId={userId} onClose={close} />} />
        )
      }
    >
      <QueryView query={outlets} rows={3}>
        {(rows) => (
          <Panel flush>
            <ul aria-label="Outlet">
              {rows.map((outlet) => (
                <OutletRow
                  key={outlet.id}
                  outlet={outlet}
                  isMain={outlet.id === mainId}
                  isCurrent={outlet.id === currentId}
                  isOpenToTablet={!boundId || boundId === outlet.id}
                  entering={entering.busy && outlet.id === enteredId}
                  disabled={entering.busy || toggling.busy}
                  onEnter={() => enter(outlet.id)}
                  onToggle={(active) => toggling.act(() => setOutletActive(outlet.id, active, userId))}
                />
              ))}
            </ul>
          </Panel>
        )}
      </QueryView>
      {isLinked === true && <Notice>{PESAN_OUTLET_BARU_DI_DASHBOARD}</Notice>}
      <div className="flex max-w-240 flex-col gap-3 text-label text-tinta-2">
        <p>
          Setiap outlet punya stok bahan bakunya sendiri. Penjualan di satu cabang tidak lagi memotong stok
          cabang lain. Outlet baru mewarisi pengaturan pajak & service dari outlet utama supaya harga jual
          tidak diam-diam berbeda.
        </p>
        <p>
          Outlet utama tidak bisa dinonaktifkan — seluruh riwayat transaksi dan stok lama menempel padanya.
        </p>
        <p>
          <strong>Pindah outlet ditolak selama masih ada shift terbuka atau order belum dibayar.</strong>{' '}
          Shift menempel pada outlet tempat ia dibuka: modal awal, penjualan tunai, dan mutasi kasnya milik
          outlet itu. Kalau ditukar di tengah shift, penjualan berikutnya masuk ke outlet baru sementara
          rekonsiliasinya masih menghitung shift lama — lacinya tidak akan pernah cocok.
        </p>
      </div>
    </TabScreen>
  );
}

/**
 * The sheet behind the add button, which supplies the function that closes it. A name of nothing
 * but spaces keeps saving disabled, though name and address are handed to createOutlet as typed.
 */
function OutletForm({ userId, onClose }: { userId: string; onClose: () => void }) {
  const [name, setName] = useState('');
  const [address, setAddress] = useState('');
  // Closing hangs on onDone and not on the click, so that it belongs to the outcome of the save.
  const saving = useSave(() => createOutlet({ name, address, userId }), {
    fallback: 'Gagal menambah outlet.',
    onDone: onClose,
  });
  return (
    <FormSheet
      size="small"
      title="Tambah Outlet"
      saveLabel="Tambah"
      disabled={!name.trim()}
      saving={saving}
      onClose={onClose}
    >
      <TextField
        label="Nama outlet"
        autoFocus
        example="Cabang Depok"
        autoComplete="off"
        value={name}
        onChange={setName}
      />
      <TextField label="Alamat (opsional)" autoComplete="off" value={address} onChange={setAddress} />
    </FormSheet>
  );
}
