import { useQuery } from '@tanstack/react-query';
import { QueryView } from '@/components/QueryView';
import { Amount } from '@/components/ui/Amount';
import { bringIntoView } from '@/components/ui/bring-into-view';
import { Button } from '@/components/ui/Button';
import { Notice } from '@/components/ui/Notice';
import { Panel } from '@/components/ui/Panel';
import { RupiahInput } from '@/components/ui/RupiahInput';
import { SegmentedChoice } from '@/components/ui/SegmentedChoice';
import { TextArea, TextField } from '@/components/ui/TextField';
import { formatRupiah } from '@/lib/money/money';
import { formatDateTime } from '@/lib/time';
import { activeDenominationsQuery, sumDenominations } from '@/services/cash/denominations';
import { PESAN_HITUNG_LACI_BASI } from '@/services/cash/drawer-count';
import { DenominationCounter } from './DenominationCounter';
import { PESAN_CATATAN_SELISIH, type ClosingForm } from './use-close-shift';

const MODES = [
  { id: 'manual', label: 'Jumlah total' },
  { id: 'denom', label: 'Per pecahan (opsional)' },
] as const;
const MAX_RECEIVER_LENGTH = 80;

/** What lies in the drawer: counted first, then held against what should be there. */
export function DrawerCounting({ form }: { form: ClosingForm }) {
  const lacksNote = form.error === PESAN_CATATAN_SELISIH;
  return (
    <Panel title="Uang di laci sekarang" className="flex flex-col gap-4">
      {form.isLocked ? <Counted form={form} /> : <Counting form={form} />}
      <TextArea
        data-kolom="catatan"
        label={form.needsNote ? 'Catatan' : 'Catatan (opsional)'}
        rows={2}
        placeholder={form.needsNote ? 'Catatan wajib: kenapa ada selisih?' : 'Catatan (opsional)'}
        error={lacksNote ? 'Catatan ini wajib diisi.' : null}
        value={form.notes}
        onChange={(notes) => form.answer({ notes })}
      />
    </Panel>
  );
}

function Counting({ form: { draft, change } }: { form: ClosingForm }) {
  const denominations = useQuery(activeDenominationsQuery);
  return (
    <>
      <SegmentedChoice
        label="Cara menghitung"
        options={MODES}
        value={draft.mode}
        onChange={(mode) => change({ mode })}
      />
      {draft.mode === 'denom' ? (
        <div data-kolom="hitungan">
          <QueryView query={denominations}>
            {(values) => (
              <DenominationCounter
                counts={draft.pieces}
                denominations={values}
                onChange={(pieces) => change({ pieces, amount: String(sumDenominations(pieces)) })}
              />
            )}
          </QueryView>
        </div>
      ) : (
        <RupiahInput
          large
          data-kolom="hitungan"
          label="Uang di laci"
          value={draft.amount}
          onChange={(amount) => change({ amount })}
        />
      )}
    </>
  );
}

function Counted({ form }: { form: ClosingForm }) {
  const { count, difference, isBlind, isStale, isBusy, saving } = form;
  if (!count) return null;
  return (
    <>
      <div
        ref={saving.done ? bringIntoView : null}
        className="flex flex-wrap items-end justify-between gap-x-8 gap-y-2 rounded-tombol bg-baki p-4"
      >
        <div>
          <p className="text-label text-tinta-2">Hasil hitung (dikunci)</p>
          <Amount value={count.amount} size="uang" />
        </div>
        <div className={toneOf(difference)}>
          <p className="text-label">Selisih</p>
          <Amount value={difference} plus={difference > 0} size="uang" />
        </div>
      </div>
      {isStale && (
        <Notice tone="awas">
          {PESAN_HITUNG_LACI_BASI} Laci dihitung pada {formatDateTime(count.at)}.
        </Notice>
      )}
      <div className="flex flex-col gap-2 tegak:flex-row tegak:items-center tegak:justify-between">
        <p className="text-label text-tinta-2">
          Hitungan ini tersimpan dan tetap terkunci walau halaman ditinggalkan.{' '}
          {isBlind
            ? 'Hitung ulang memerlukan persetujuan manager dan kedua hitungan tercatat.'
            : 'Bila dihitung ulang, kedua hitungan tercatat.'}
        </p>
        <Button size="sedang" className="shrink-0" disabled={isBusy} onClick={form.startRecount}>
          Hitung ulang
        </Button>
      </div>
      <Leftover form={form} counted={count.amount} />
    </>
  );
}

/** Where the money goes: what the next shift begins with, and who takes the rest. */
function Leftover({ form, counted }: { form: ClosingForm; counted: number }) {
  const { split, left, receiver, answer } = form;
  return (
    <fieldset className="flex flex-col gap-3 border-t border-garis pt-4">
      <legend className="contents text-isi font-tebal">Uang di laci ini dibawa ke mana</legend>
      <RupiahInput
        data-kolom="ditinggal"
        label="Ditinggal di laci untuk shift berikutnya"
        value={left}
        onChange={(amount) => answer({ left: amount })}
      />
      <div className="flex flex-wrap gap-2">
        <Button size="sedang" onClick={() => answer({ left: String(counted) })}>
          Semua ditinggal
        </Button>
        <Button size="sedang" onClick={() => answer({ left: '0' })}>
          Semua disetor
        </Button>
      </div>
      {(!split.ok || split.disetor > 0) && (
        <TextField
          data-kolom="penerima"
          label="Sisanya disetor kepada"
          placeholder="Nama penerima"
          maxLength={MAX_RECEIVER_LENGTH}
          value={receiver}
          onChange={(name) => answer({ receiver: name })}
        />
      )}
      <p className={`text-label ${split.ok ? 'font-tegas' : 'text-tinta-2'}`} role="status">
        {split.ok
          ? `Ditinggal ${formatRupiah(split.ditinggal)}, disetor ${formatRupiah(split.disetor)}${split.kepada && ` kepada ${split.kepada}`}.`
          : split.galat}
      </p>
    </fieldset>
  );
}

export function toneOf(difference: number): string {
  if (difference === 0) return 'text-baik';
  return difference > 0 ? 'text-info' : 'text-awas';
}
