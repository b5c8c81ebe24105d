import { useQuery } from '@tanstack/react-query';
import { useCallback, useDeferredValue, useMemo, useState } from 'react';
import { KitchenPrintAlerts } from '@/components/KitchenPrintAlerts';
import { PendingMoneyWarning } from '@/components/PendingMoneyWarning';
import { SyncButton } from '@/components/SyncButton';
import { QueryView } from '@/components/QueryView';
import { Screen } from '@/components/ui/Screen';
import { SegmentedChoice } from '@/components/ui/SegmentedChoice';
import { EmptyState } from '@/components/ui/StateMessage';
import { showToast } from '@/components/ui/Toast';
import { useGrowingList } from '@/components/use-growing-list';
import { useKitchenName } from '@/components/use-kitchen';
import { useNowTicker } from '@/components/use-now-ticker';
import { useOnArrival } from '@/components/use-on-arrival';
import { useScreenFacts } from '@/components/use-screen-facts';
import { useOrdersFromServer } from '@/components/use-orders-from-server';
import { useSteadyOrder } from '@/components/use-steady-order';
import { useViewport } from '@/components/use-viewport';
import { formatRupiah } from '@/lib/money/money';
import { matchesBillSearch, normalizeBillSearch } from '@/lib/order/bill-search';
import { titleOf } from '@/lib/shell/screens';
import { tampilDiOpenBill, type BillKind, type OpenBillCard } from '@/lib/order/open-bill';
import { normalNama } from '@/lib/people/buyer-name';
import { PlanButton } from '@/pages/kasir/PlanButton';
import { RejectedMenuPanel } from '@/pages/kasir/dapur/RejectedMenuPanel';
import { formatRelativeAge } from '@/lib/time';
import { openBillsQuery } from '@/services/bills/open-bills.queries';
import { useAppStore } from '@/stores/app.store';
import { useArenaEnabled } from '@/stores/arena-settings';
import { useHasCancelRight, useHasPermission } from '@/stores/hak-akses';
import { BillCard, type BillAction } from './BillCard';
import { BillDialogs, openBillMove, type BillDialog } from './BillDialogs';
import { BillsAtTables } from './BillsAtTables';
import { BillSearchField } from './BillSearchField';
import { GuestBillQrPanel } from './GuestBillQrPanel';
import { KitchenButton, UnmadeBills } from './UnmadeBills';
import { useBillKeys } from './use-bill-keys';
import { useBillKind } from './use-bill-kind';
import { printOpenBill, useOpenBill } from './use-open-bill';

type Opened = BillDialog | { view: 'qr'; card: OpenBillCard };

/** Every bill that waits for its money, whoever opened it. */
export function OpenBillPage() {
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  const hasArena = useArenaEnabled();
  const kitchen = useKitchenName();
  const [search, setSearch] = useState('');
  const [openKey, setOpenKey] = useState<string | null>(null);
  const [opened, setOpened] = useState<Opened | null>(null);
  const { busyOrderId, open, run, giveUp, question } = useOpenBill();
  const mayCancel = useHasCancelRight();
  const maySettle = useHasPermission('can_settle_payment');
  const { isPhone, isShortViewport } = useViewport();
  const bills = useQuery(openBillsQuery(outletId, { semuaNota: true }));
  const keyOf = useBillKeys(bills.data);
  const now = useNowTicker();
  useOrdersFromServer();
  useOnArrival('kabar', showToast);

  const [soughtId, setSoughtId] = useState<string | null>(null);
  useOnArrival('orderId', setSoughtId);

  const { shown, seated, hidden, unmade } = useMemo(() => {
    const listed = bills.data?.filter(({ diDenah }) => !diDenah) ?? [];
    const atTables = bills.data?.filter(({ diDenah }) => diDenah) ?? [];
    const waiting = listed.filter((card) => !tampilDiOpenBill(card));
    return {
      shown: listed.filter(tampilDiOpenBill),
      // Also the kitchen's newest of guests who share a table.
      seated: [...atTables, ...waiting.filter(({ meja }) => meja.length > 0)],
      hidden: waiting.length,
      unmade: waiting.filter(({ meja }) => meja.length === 0),
    };
  }, [bills.data]);
  const key = normalizeBillSearch(useDeferredValue(search));
  const games = shown.filter(({ arenaSesiId }) => arenaSesiId);
  const [kind, setKind] = useBillKind({ arena: games.length, kafe: shown.length - games.length });
  const isOfKind = (card: OpenBillCard) => !hasArena || Boolean(card.arenaSesiId) === (kind === 'arena');
  const listed = shown.filter((card) => (key ? matchesBillSearch(card, key) : isOfKind(card)));
  const found = key ? seated.filter((card) => matchesBillSearch(card, key)) : [];
  const foundUnmade = unmade.filter((card) =>
    key ? matchesBillSearch(card, key) : soughtId !== null && card.orderIds.includes(soughtId),
  );
  const otherUnmade = key ? [] : unmade.filter((card) => isOfKind(card) && !foundUnmade.includes(card));
  const { shown: cards, isGone, ignoreBlindTap } = useSteadyOrder(listed, keyOf, `${kind} ${key}`);
  const { visible, end } = useGrowingList(cards, `${kind} ${key}`);
  const close = () => setOpened(null);
  const act = useCallback(
    (card: OpenBillCard, action: BillAction) => {
      switch (action) {
        case 'lihat':
          return setOpenKey((before) => (before === keyOf(card) ? null : keyOf(card)));
        case 'cetak':
          return run(card, () => printOpenBill(card));
        case 'pindah':
          return run(card, async () => setOpened(await openBillMove(card)));
        case 'gabung':
        case 'qr':
        case 'batal':
          // What was tapped before must not change the screen below.
          giveUp();
          return setOpened({ view: action, card });
        default:
          open(card, action);
      }
    },
    [keyOf, open, run, giveUp],
  );
  const elsewhere = [
    ...(seated.length > 0 ? [`${seated.length} bill di meja`] : []),
    ...(unmade.length > 0 ? [`${unmade.length} bill di ${kitchen}`] : []),
  ];
  const payUnmade = maySettle ? (card: OpenBillCard) => open(card, 'bayar') : undefined;

  return (
    <Screen
      wide
      subtitle={
        bills.data && (
          <>
            {shown.length} bill belum dibayar ·{' '}
            {formatRupiah(shown.reduce((sum, { total }) => sum + total, 0))}
            {elsewhere.length > 0 && (
              <span className="block ceper:inline">
                <span className="hidden ceper:inline"> · </span>belum termasuk {elsewhere.join(' dan ')}
              </span>
            )}
          </>
        )
      }
      aside={<SyncButton compact={isPhone || isShortViewport} withTime label="Refresh" />}
      news={
        <>
          <PendingMoneyWarning otherDevices />
          <KitchenPrintAlerts brief />
          <RejectedMenuPanel />
        </>
      }
    >
      <div className="sticky top-0 z-10 -mb-3 flex flex-col gap-3 bg-meja pb-3 tegak:flex-row tegak:items-center">
        <div className="min-w-0 flex-1">
          <BillSearchField value={search} onChange={setSearch} />
        </div>
        {hasArena && !key && (
          <SegmentedChoice
            label="Jenis bill"
            value={kind}
            onChange={setKind}
            options={[
              { id: 'kafe', label: `Kafe ${shown.length - games.length}` },
              { id: 'arena', label: `Arena ${games.length}` },
            ]}
          />
        )}
      </div>
      {foundUnmade.length > 0 && <UnmadeBills bills={foundUnmade} onPay={payUnmade} />}
      <QueryView
        query={bills}
        shown={cards}
        empty={
          found.length + foundUnmade.length === 0 && (
            <NoBills
              search={key}
              kind={hasArena ? kind : null}
              hidden={hidden}
              isHiddenListed={otherUnmade.length > 0}
              atTables={seated.length}
            />
          )
        }
      >
        {() => (
          <div
            onClickCapture={ignoreBlindTap}
            className="relative grid grid-cols-[minmax(0,1fr)] items-start gap-2 tegak:grid-cols-2 tegak:gap-3 lebar:grid-cols-3"
          >
            {visible.map((card) => (
              <BillCard
                key={keyOf(card)}
                card={card}
                isGone={isGone(card)}
                playsAt={hasArena ? gameOfGuest(card, games) : null}
                age={formatRelativeAge(card.terakhir, now)}
                isOpen={openKey === keyOf(card)}
                isBusy={busyOrderId !== null && card.orderIds.includes(busyOrderId)}
                mayCancel={mayCancel}
                maySettle={maySettle}
                onAct={act}
              />
            ))}
            {end}
          </div>
        )}
      </QueryView>
      {!end && otherUnmade.length > 0 && <UnmadeBills bills={otherUnmade} onPay={payUnmade} />}
      {found.length > 0 && <BillsAtTables bills={found} />}
      {opened?.view === 'qr' && (
        <GuestBillQrPanel orderId={opened.card.orderIds[0]!} opensBill onClose={close} />
      )}
      {opened && opened.view !== 'qr' && (
        <BillDialogs opened={opened} onClose={close} onCancelled={showToast} />
      )}
      {question}
    </Screen>
  );
}

function NoBills({
  search,
  kind,
  hidden,
  isHiddenListed,
  atTables,
}: {
  search: string;
  kind: BillKind | null;
  hidden: number;
  /** Below, with the button that leads to the kitchen. */
  isHiddenListed: boolean;
  atTables: number;
}) {
  const kitchen = useKitchenName();
  const facts = useScreenFacts();
  if (search) return <EmptyState message="Tidak ada bill yang cocok." />;
  const which = kind === null ? '' : kind === 'arena' ? 'Arena ' : 'kafe ';
  const waiting =
    hidden > 0 && `Pesanan yang baru disimpan tampil di sini sesudah menunya dibuat di ${kitchen}.`;
  const plan = facts && atTables > 0 && kind !== 'arena' && titleOf('floorPlan', facts);
  return (
    <EmptyState
      title={`Tidak ada bill ${which}yang belum dibayar.`}
      message={
        [waiting, plan && `${atTables} bill ada di ${plan}`].filter(Boolean).join('\n') ||
        'Pesanan yang disimpan untuk dibayar nanti tampil di sini.'
      }
      action={
        <div className="flex flex-wrap justify-center gap-2 empty:hidden">
          {waiting && !isHiddenListed && <KitchenButton />}
          {plan && <PlanButton />}
        </div>
      }
    />
  );
}

/** The table at which a café guest also plays. */
function gameOfGuest(card: OpenBillCard, games: readonly OpenBillCard[]): string | null {
  if (card.arenaSesiId) return null;
  const name = normalNama(card.nama);
  const game =
    games.find(({ tagihanId }) => tagihanId && tagihanId === card.tagihanId) ??
    games.find(({ nama }) => name !== '' && normalNama(nama) === name);
  return game ? (game.mejaArena ?? 'Arena') : null;
}
