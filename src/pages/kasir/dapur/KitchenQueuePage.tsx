/*
 * Shows the kitchen's open lines as cards, one per group, and lets staff accept or refuse each
 * line. The query result is first stripped of the ids in hidden, then passed through
 * useSteadyOrder, and only then grouped by groupQueue into QueueCard panels. Accepting goes
 * through accept, which either saves at once or opens PartlyReadySheet to ask for a number; both
 * ways end in the same save. Refusing opens RejectItemSheet, whose outcome decides whether the
 * line is hidden here. The two sheets are driven by the state variables counted and rejected,
 * where null means closed.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query';
import { useState } from 'react';
import { KitchenPrintAlerts } from '@/components/KitchenPrintAlerts';
import { SyncButton } from '@/components/SyncButton';
import { QueryView } from '@/components/QueryView';
import { Button } from '@/components/ui/Button';
import { Notice } from '@/components/ui/Notice';
import { Panel } from '@/components/ui/Panel';
import { Screen } from '@/components/ui/Screen';
import { EmptyState } from '@/components/ui/StateMessage';
import { StateTag } from '@/components/ui/StateTag';
import { useSave } from '@/components/use-save';
import { groupQueue, remainingPortions, type QueueGroup } from '@/services/kitchen/queue-groups';
import { useSteadyOrder } from '@/components/use-steady-order';
import { useViewport } from '@/components/use-viewport';
import { formatQty, formatQtyTimesSign } from '@/lib/money/quantity';
import { dishName } from '@/lib/order/dish-name';
import { formatClock } from '@/lib/time';
import { markItemsMade, tandaiSudahDibuat } from '@/services/kitchen/kitchen-marks';
import { kitchenQueueQuery, type QueueLine } from '@/services/kitchen/kitchen-queue';
import { useAppStore } from '@/stores/app.store';
import { PartlyReadySheet } from './PartlyReadySheet';
import { RejectedMenuPanel } from './RejectedMenuPanel';
import { RejectItemSheet } from './RejectItemSheet';
import { useOrdersFromServer } from '@/components/use-orders-from-server';

/** What still has to be made where no display hangs in the kitchen. */
export function KitchenQueuePage() {
  useOrdersFromServer();
  const { isPhone, isShortViewport } = useViewport();
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  // Kept in a variable because save needs the same queryKey later to take a finished line out of
  // the cached list.
  const queueQuery = kitchenQueueQuery(outletId);
  const queue = useQuery(queueQuery);
  /** Paid dishes leave the queue only once the server has paid them back. */
  const [hidden, setHidden] = useState<readonly string[]>([]);
  const [rejected, setRejected] = useState<QueueLine | null>(null);
  const [counted, setCounted] = useState<QueueLine | null>(null);
  // Stays undefined until the query has data, so the subtitle with its count isn't drawn too
  // early. The count and the empty state follow this list, while the cards follow shown.
  const lines = queue.data?.filter(({ item_id }) => !hidden.includes(item_id));
  // The cards are built from shown, which can still hold lines that isGone reports. Those are
  // drawn invisible, so the rows below them don't jump up under a finger. ignoreBlindTap is
  // attached in the capture phase and therefore sees a click before the buttons do.
  const { shown, isGone, ignoreBlindTap } = useSteadyOrder(lines ?? [], ({ item_id }) => item_id, '');

  const cache = useQueryClient();
  // Never reset after a save. That is why the cards receive it only while busy is true; otherwise
  // the last saved line would go on looking busy.
  const [savedId, setSavedId] = useState('');
  const { save, busy, error, forget } = useSave(
    async ({ line, count }: { line: QueueLine; count?: number }) => {
      setSavedId(line.item_id);
      // A count comes only from the sheet. With 3 portions left, a count of 2 marks those two and
      // leaves the line in the queue; a count of 3, or no count at all, takes the other branch and
      // finishes the whole line.
      if (count !== undefined && count < remainingPortions(line)) {
        await markItemsMade(line.item_id, count, true);
      } else {
        // The cache is changed only after this call has succeeded, so a failed save leaves the
        // line where it was. Removing it by hand makes it vanish without waiting for the next
        // fetch. If nothing is cached, the updater returns undefined and the cache stays as it is.
        await tandaiSudahDibuat(line.item_id, true);
        cache.setQueryData(queueQuery.queryKey, (before) =>
          before?.filter(({ item_id }) => item_id !== line.item_id),
        );
      }
      // Reached only on success: after a failure the sheet stays open and shows the error itself.
      setCounted(null);
    },
  );
  // Decides whether a number has to be asked for. A line with a satuan, or with at most one
  // portion left, is saved whole on the first tap; 4 portions without a satuan open the sheet.
  const accept = (line: QueueLine) => {
    if (line.satuan || remainingPortions(line) <= 1) return save({ line });
    forget();
    setCounted(line);
  };

  // An error is shown in one place at a time: in the sheet while counted is set, otherwise as a
  // notice above the queue.
  return (
    <Screen
      wide
      subtitle={lines && `${lines.length} menu menunggu dibuat · urut dari kiriman paling awal`}
      aside={<SyncButton compact={isPhone || isShortViewport} withTime label="Refresh" />}
      news={
        <>
          <KitchenPrintAlerts brief />
          <RejectedMenuPanel />
        </>
      }
    >
      <p className="text-label text-tinta-2">
        Layar dapur tidak dipakai di outlet ini. Tekan <b>Terima</b> bila menu sudah dibuat supaya masuk
        tagihan. Tekan <b>Tolak</b> bila menu tidak bisa dibuat.
      </p>
      {error && !counted && <Notice tone="bahaya">{error}</Notice>}
      <QueryView
        query={queue}
        shown={lines}
        empty={<EmptyState drawing="antrean" message="Tidak ada menu yang menunggu dibuat." />}
      >
        {() => (
          <div className="flex flex-col gap-4" onClickCapture={ignoreBlindTap}>
            {groupQueue(shown).map((group) => (
              <QueueCard
                key={group.kunci}
                group={group}
                isGone={isGone}
                savedId={busy ? savedId : ''}
                onAccept={accept}
                onReject={setRejected}
              />
            ))}
          </div>
        )}
      </QueryView>
      {counted && (
        <PartlyReadySheet
          nama={counted.name}
          sisa={remainingPortions(counted)}
          label="Terima"
          sibuk={busy}
          galat={error}
          onTutup={() => {
            forget();
            setCounted(null);
          }}
          onTerima={(count) => save({ line: counted, count })}
        />
      )}
      {rejected && (
        <RejectItemSheet
          line={{ ...rejected, id: rejected.item_id, quantity: remainingPortions(rejected) }}
          orderId={rejected.order_id}
          lunas={rejected.order_status === 'paid'}
          onBatal={() => setRejected(null)}
          onSelesai={({ habis, lunas }) => {
            // Both conditions are needed. A partly refused line still has portions to make, and an
            // outcome that isn't lunas has sent no money to a balance, so neither is hidden. The
            // ids live in this component's state and last only as long as the page is mounted.
            if (habis && lunas) setHidden([...hidden, rejected.item_id]);
            setRejected(null);
          }}
        />
      )}
    </Screen>
  );
}

/**
 * Draws one group as a panel with a shared header and a row for each line. The whole panel turns
 * invisible only when every line is gone; until then single rows do so and keep their height.
 */
function QueueCard({
  group,
  isGone,
  savedId,
  onAccept,
  onReject,
}: {
  group: QueueGroup;
  /** Its place stays empty for a while. */
  isGone: (line: QueueLine) => boolean;
  /**
   * Id of the line being saved, filled only while a save runs.
   */
  savedId: string;
  onAccept: (line: QueueLine) => void;
  onReject: (line: QueueLine) => void;
}) {
  // The bold-ish title falls back to the number when there is no nama. With a nama, the number
  // moves to the end of the header, so it appears once either way.
  const { pada, tambahan, tagihan, nama, nomor, meja, mejaArena, lunas, menu } = group;
  return (
    <Panel flush className={`shrink-0 ${menu.every(isGone) ? 'invisible' : ''}`}>
      <header className="flex flex-wrap items-center gap-x-3 gap-y-1 border-b border-garis px-4 py-3">
        <span className="text-judul font-tebal">{formatClock(pada)}</span>
        {tambahan && <StateTag state="pilih">Tambahan</StateTag>}
        {tagihan && <b className="font-tebal">{tagihan}</b>}
        <span className="font-tegas">{nama || `#${nomor}`}</span>
        {meja && <span className="font-tegas">Meja {meja}</span>}
        {mejaArena && <span className="font-tegas">{mejaArena}</span>}
        {lunas && <StateTag state="baik">Lunas</StateTag>}
        {nama && <span className="text-label text-tinta-2 max-tegak:basis-full tegak:ml-auto">#{nomor}</span>}
      </header>
      <ul className="divide-y divide-garis">
        {menu.map((line) => {
          const left = remainingPortions(line);
          // Locks the two buttons of this row only; other rows can still be tapped.
          const isSaving = savedId === line.item_id;
          const { komponen, modifiers, notes } = line;
          // porsi counts what is already made: with 2 made and 3 left the row reads 3 in front and
          // "2 sudah jadi, sisa 3" below the name.
          const hasDetails = line.porsi > 0 || Boolean(komponen || modifiers || notes);
          // With details the row has a second grid line, and from the tegak width up the quantity
          // and the buttons span both. Without details there is no second line to span.
          const beside = hasDetails ? 'tegak:row-span-2' : '';
          return (
            <li
              key={line.item_id}
              className={`grid grid-cols-[auto_minmax(0,1fr)_auto] items-center gap-x-3 px-4 py-3 ${isGone(line) ? 'invisible' : ''}`}
            >
              <span className={`min-w-8 text-judul font-tebal tegak:min-w-10 ${beside}`}>
                {formatQtyTimesSign(left, line.satuan)}
              </span>
              <p className="font-tebal wrap-break-word">{dishName(line)}</p>
              {hasDetails && (
                <div className="col-start-2 row-start-2 text-label max-tegak:col-end-4 max-tegak:pt-1">
                  {line.porsi > 0 && (
                    <p className="text-tinta-2">
                      {formatQty(line.porsi)} sudah jadi, sisa {formatQty(left)}
                    </p>
                  )}
                  {komponen && <p className="whitespace-pre-line">{komponen}</p>}
                  {modifiers && <p>{modifiers.replaceAll(',', ', ')}</p>}
                  {notes && <p className="font-tegas wrap-anywhere text-awas">{notes}</p>}
                </div>
              )}
              <div className={`col-start-3 row-start-1 flex gap-2 max-tegak:gap-1 ${beside}`}>
                <Button
                  size="sedang"
                  kind="polos"
                  className="max-tegak:px-2!"
                  disabled={isSaving}
                  onClick={() => onReject(line)}
                >
                  Tolak
                </Button>
                <Button size="sedang" busy={isSaving && 'Menyimpan…'} onClick={() => onAccept(line)}>
                  Terima
                </Button>
              </div>
            </li>
          );
        })}
      </ul>
    </Panel>
  );
}
