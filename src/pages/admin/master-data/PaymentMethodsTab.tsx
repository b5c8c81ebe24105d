/*
 * Manages the named payment methods of an outlet, each placed under a fixed settlement type. The
 * tab reads the list and draws it with NamedRow, which sends switch and delete presses back to be
 * run here. One helper words whether the money lands in the cash drawer, so the list and the add
 * form can't disagree. New methods come from a sheet opened by the footer button, which closes
 * once the save is done.
 */
import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { QueryView } from '@/components/QueryView';
import { AddButton } from '@/components/ui/AddButton';
import { FormSheet } from '@/components/ui/FormSheet';
import { Notice } from '@/components/ui/Notice';
import { Panel } from '@/components/ui/Panel';
import { SelectField } from '@/components/ui/SelectField';
import { EmptyState } from '@/components/ui/StateMessage';
import { TextField } from '@/components/ui/TextField';
import { useAct } from '@/components/use-act';
import { useSave } from '@/components/use-save';
import { SETTLEMENT_TYPES, settlementTypeLabel, type SettlementType } from '@/lib/money/payment-methods';
import {
  allPaymentMethodsQuery,
  createPaymentMethod,
  deletePaymentMethod,
  setPaymentMethodActive,
} from '@/services/menu/master-data.service';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';
import { TabScreen, type TabHead } from '@/pages/admin/TabScreen';
import { NamedRow } from './NamedRow';

/**
 * Only cash goes into the drawer; qris, for one, gives “tidak masuk laci”. A new settlement type
 * would fall on that side too unless it is named here.
 */
const drawerText = (type: SettlementType) => (type === 'cash' ? 'masuk laci' : 'tidak masuk laci');

export function PaymentMethodsTab({ head }: { head: TabHead }) {
  // Empty without an outlet. The query gets it as it is; the add form gets null instead.
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  const userId = useAuthStore((state) => state.currentUser?.id ?? '');
  const methods = useQuery(allPaymentMethodsQuery(outletId));
  // One flag for all rows: while a change runs, the switches and bins of the whole list are
  // locked.
  const { act, busy } = useAct({ fallback: 'Gagal menghapus.' });
  // No check for use in transactions is made here before deletePaymentMethod is called, so what
  // the warning says rests on that function.
  return (
    <TabScreen
      head={head}
      footer={
        <AddButton
          label="Tambah Metode"
          form={(close) => <MethodForm outletId={outletId || null} userId={userId} onClose={close} />}
        />
      }
    >
      <Notice>
        <details>
          <summary className="font-tebal">Kenapa jenisnya terbatas</summary>
          <p className="font-biasa">
            Ada 5 jenis penyelesaian tetap: Tunai, QRIS, EDC, Transfer, Bon. Yang membedakan adalah uangnya
            masuk laci atau tidak — itu aturan akuntansi yang dipakai rekonsiliasi kas shift, bukan pilihan.
            Yang bisa Anda tambah adalah <strong>nama</strong> di bawah jenis itu: “GoPay” di bawah QRIS,
            “BCA” di bawah Transfer — supaya setoran bisa dicocokkan per penyedia.
          </p>
        </details>
      </Notice>
      <QueryView
        query={methods}
        rows={3}
        empty={
          <EmptyState
            title="Belum ada metode bernama."
            message="Tanpa ini, layar kasir tetap memakai 5 jenis bawaan seperti biasa."
          />
        }
      >
        {(rows) => (
          <Panel flush>
            <ul>
              {rows.map(({ id, name, settlement_type: type, is_active }) => (
                <NamedRow
                  key={id}
                  name={name}
                  detail={`${settlementTypeLabel(type)} · ${drawerText(type)}`}
                  isActive={is_active === 1}
                  busy={busy}
                  onToggle={(active) => act(() => setPaymentMethodActive(id, active, userId))}
                  question={`Hapus "${name}"?`}
                  warning="Metode yang sudah dipakai di transaksi tidak bisa dihapus — nonaktifkan saja agar riwayat laporan tetap utuh."
                  onDelete={() => act(() => deletePaymentMethod(id, userId))}
                />
              ))}
            </ul>
          </Panel>
        )}
      </QueryView>
    </TabScreen>
  );
}

function MethodForm({
  outletId,
  userId,
  onClose,
}: {
  /**
   * Null when no outlet is chosen, not an empty text.
   */
  outletId: string | null;
  userId: string;
  onClose: () => void;
}) {
  const [name, setName] = useState('');
  // Starts as qris, so a save without touching the type files the name outside the drawer; cash
  // has to be picked on purpose.
  const [settlementType, setSettlementType] = useState<SettlementType>('qris');
  const saving = useSave(() => createPaymentMethod({ name, settlementType, outletId, userId }), {
    fallback: 'Gagal menambah.',
    onDone: onClose,
  });
  // The options come from SETTLEMENT_TYPES, so a type added there shows up here with its drawer
  // text. Saving needs a name with more than spaces.
  return (
    <FormSheet
      size="small"
      title="Tambah Metode"
      saveLabel="Tambah"
      disabled={!name.trim()}
      saving={saving}
      onClose={onClose}
    >
      <TextField
        label="Nama"
        autoFocus
        placeholder="Nama, mis. GoPay / OVO / BCA"
        autoComplete="off"
        value={name}
        onChange={setName}
      />
      <SelectField
        label="Jenis"
        options={SETTLEMENT_TYPES.map((type) => ({
          value: type,
          label: `${settlementTypeLabel(type)} — ${drawerText(type)}`,
        }))}
        value={settlementType}
        onChange={setSettlementType}
      />
    </FormSheet>
  );
}
