/*
 * Lists refused paid dishes whose buyer still has to choose, and records that choice at the
 * counter. Keeping the money is saved straight from the row; a replacement first opens
 * ReplacementPicker for the items. Both go through the same save, which sends the decision, closes
 * the picker, reloads the list, asks for a sync and returns the sentence to show. The busy state
 * and the error are therefore shared by the rows and the picker.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query';
import { useState } from 'react';
import { Button } from '@/components/ui/Button';
import { Panel } from '@/components/ui/Panel';
import { ResultLine } from '@/components/ui/ResultLine';
import { useSave } from '@/components/use-save';
import { formatRupiah } from '@/lib/money/money';
import { picuSinkronSegera, segarkanDariPusat } from '@/lib/sync-request';
import { formatClock } from '@/lib/time';
import {
  decideMenuChange,
  menuChangesQuery,
  type MenuDecisionRequest,
  type MenuDecisionResult,
  type RejectedMenuEntry,
} from '@/services/kitchen/menu-change';
import { useAuthStore } from '@/stores/auth.store';
import { ReplacementPicker } from './ReplacementPicker';

/**
 * What a button hands to save. The entry is split off again there, serving for its id and the
 * closing sentence, and the user is added, so the rest is the request itself.
 */
interface Decision extends Omit<MenuDecisionRequest, 'user_id'> {
  entry: RejectedMenuEntry;
}

/** Paid dishes that the kitchen refused, for buyers who ask at the counter. Takes no room without any. */
export function RejectedMenuPanel() {
  const userId = useAuthStore((state) => state.currentUser?.id);
  const cache = useQueryClient();
  const { data: entries = [] } = useQuery(menuChangesQuery);
  const [replaced, setReplaced] = useState<RejectedMenuEntry | null>(null);
  // Keeps the last id after the save has ended; a row must check busy as well before it shows as
  // saving.
  const [decided, setDecided] = useState('');
  const { save, busy, result, error, forget } = useSave(async ({ entry, ...choice }: Decision) => {
    if (!userId) return '';
    setDecided(entry.id);
    const done = await decideMenuChange(entry.id, { ...choice, user_id: userId });
    // Comes after the await on purpose: when the decision fails, the picker stays open with its
    // error.
    setReplaced(null);
    // Not awaited, so the result can be shown before the list has been loaded again.
    void cache.invalidateQueries({ queryKey: menuChangesQuery.queryKey });
    segarkanDariPusat();
    picuSinkronSegera();
    return resultText(entry, choice.pilihan, done);
  });
  // A result keeps the panel on screen after the last entry has gone, or nobody could read how
  // that decision ended.
  if (entries.length === 0 && !result) return null;
  return (
    <Panel title="Menu ditolak, menunggu pilihan pembeli">
      <p className="text-label text-tinta-2">
        Uangnya sudah di saldo member pembeli. Pembeli memilih di HP, atau pilihkan di sini bila ia bertanya.
      </p>
      <ul className="divide-y divide-garis">
        {entries.map((entry) => {
          const isSaving = busy && decided === entry.id;
          return (
            <li key={entry.id} className="flex flex-wrap items-center gap-x-4 gap-y-2 py-3 last:pb-0">
              <div className="min-w-0 flex-[1_1_16rem]">
                <p className="flex items-baseline justify-between gap-3 font-tebal">
                  <span>
                    {entry.nama_menu}
                    {entry.jumlah !== 1 && ` ×${entry.jumlah}`}
                  </span>
                  <span className="shrink-0 text-label font-tegas text-awas">{limitText(entry)}</span>
                </p>
                <p className="text-label text-tinta-2">
                  {entry.pembeli || entry.hp} · <span className="whitespace-nowrap">#{entry.nota_nomor}</span>{' '}
                  · {formatRupiah(entry.nilai)}
                </p>
              </div>
              <div className="flex gap-2 max-tegak:w-full max-tegak:*:flex-1 max-tegak:*:px-2!">
                <Button
                  size="sedang"
                  disabled={isSaving}
                  onClick={() => {
                    // The picker shows the same error as the panel, so one from an earlier attempt
                    // is dropped before it opens.
                    forget();
                    setReplaced(entry);
                  }}
                >
                  Ganti menu lain
                </Button>
                <Button
                  size="sedang"
                  busy={isSaving && 'Menyimpan…'}
                  onClick={() => save({ entry, pilihan: 'saldo' })}
                >
                  Simpan ke saldo
                </Button>
              </div>
            </li>
          );
        })}
      </ul>
      {!replaced && <ResultLine error={error} success={result} />}
      {replaced && (
        <ReplacementPicker
          entry={replaced}
          busy={busy}
          error={error}
          onClose={() => setReplaced(null)}
          onSend={(items) => save({ entry: replaced, pilihan: 'ganti', items })}
        />
      )}
    </Panel>
  );
}

/**
 * An entry tied to an arena session has no clock time to show: it runs until the play ends.
 */
function limitText({ arena_sesi_id, batas }: RejectedMenuEntry): string {
  return arena_sesi_id ? 'sampai main selesai' : `sampai ${formatClock(batas)}`;
}

/**
 * Words the outcome from the entry and the server's answer. A choice of saldo needs only the
 * entry's own value and buyer.
 */
function resultText(
  { nama_menu, nilai, pembeli }: RejectedMenuEntry,
  choice: MenuDecisionRequest['pilihan'],
  { lunas, total, sisa_saldo, ganti }: MenuDecisionResult,
): string {
  if (choice === 'saldo') {
    return `${nama_menu}: ${formatRupiah(nilai)} disimpan di saldo ${pembeli || 'pembeli'}.`;
  }
  // For a replacement, lunas decides: paid in full, it names the total and what remains of the
  // balance; otherwise it names the shortfall to collect at the counter, counted as 0 when the
  // answer has no ganti.
  return lunas
    ? `${nama_menu} diganti. Pengganti ${formatRupiah(total)} dibayar saldo, sisa saldo ${formatRupiah(sisa_saldo)}.`
    : `${nama_menu} diganti. Kurang ${formatRupiah(ganti?.kurang ?? 0)} masuk Open Bill, tagih di kasir.`;
}
