/*
 * Lets an admin choose which cash denominations are in use and add new ones. The tab reads the
 * list with the switched-off entries in it, and a tick sends the opposite of the stored state. The
 * add form is a sheet with its own state, opened from the footer button, which hands it the
 * function that closes it.
 */
import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { QueryView } from '@/components/QueryView';
import { AddButton } from '@/components/ui/AddButton';
import { ChoiceRow } from '@/components/ui/ChoiceRow';
import { FormSheet } from '@/components/ui/FormSheet';
import { Notice } from '@/components/ui/Notice';
import { Panel } from '@/components/ui/Panel';
import { RupiahInput } from '@/components/ui/RupiahInput';
import { useAct } from '@/components/use-act';
import { useSave } from '@/components/use-save';
import { formatRupiah } from '@/lib/money/money';
import {
  addCashDenomination,
  allDenominationsQuery,
  setCashDenominationActive,
} from '@/services/cash/denominations';
import { TabScreen, type TabHead } from '@/pages/admin/TabScreen';

export function DenominationsTab({ head }: { head: TabHead }) {
  const denominations = useQuery(allDenominationsQuery);
  // One busy flag for the whole grid: while a change runs, all boxes are locked.
  const { act, busy } = useAct();
  // The warning shows when no denomination is on, and for an empty list too, as every is true
  // there. Before the data arrives the test gives undefined and nothing shows.
  return (
    <TabScreen
      head={head}
      footer={<AddButton label="Tambah Pecahan" form={(close) => <DenominationForm onClose={close} />} />}
    >
      <p className="text-tinta-2">
        Pecahan yang dicentang muncul saat hitung kas di tutup shift. Matikan pecahan yang tidak pernah Anda
        pegang (mis. koin) supaya hitungannya lebih cepat.
      </p>
      {denominations.data?.every(({ is_active }) => is_active !== 1) && (
        <Notice tone="awas">Semua pecahan mati — layar hitung kas akan memakai daftar bawaan.</Notice>
      )}
      <QueryView query={denominations}>
        {(listed) => (
          <Panel title="Dipakai" className="flex flex-col gap-3">
            <div className="grid grid-cols-2 gap-2 tegak:grid-cols-3">
              {listed.map(({ id, value, is_active }) => (
                <ChoiceRow
                  key={id}
                  kind="checkbox"
                  checked={is_active === 1}
                  disabled={busy}
                  onSelect={() => act(() => setCashDenominationActive(id, is_active !== 1))}
                >
                  {formatRupiah(value)}
                </ChoiceRow>
              ))}
            </div>
          </Panel>
        )}
      </QueryView>
    </TabScreen>
  );
}

function DenominationForm({ onClose }: { onClose: () => void }) {
  const [digits, setDigits] = useState('');
  // Number needs plain digits here: 75000 stays 75000, but text with the dot, 75.000, would be
  // read as 75.
  const saving = useSave(() => addCashDenomination(Number(digits)), {
    fallback: 'Gagal menambah.',
    onDone: onClose,
  });
  // The save button stays off while the field is empty, as Number of an empty text would be 0.
  return (
    <FormSheet
      size="small"
      title="Tambah Pecahan"
      saveLabel="Tambah"
      disabled={!digits}
      saving={saving}
      onClose={onClose}
    >
      <RupiahInput autoFocus label="Nilai" example="75.000" value={digits} onChange={setDigits} />
    </FormSheet>
  );
}
