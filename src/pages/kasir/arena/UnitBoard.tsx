/*
 * Shows the hall as a grid of unit cards under filter tabs, next to the side panel and the button
 * for new arrivals, and decides where a touch on a card leads. States, free and held units and
 * leftover bills are derived from the answer on render, while open bills and cafe orders come from
 * two queries for the current outlet. The opened state names the one sheet or dialog that lies
 * over the board, so two can't be open together. Requests for a bill from cards, panel and
 * leftover list share one callback, which reports its result through onProblem.
 */
import { useQuery } from '@tanstack/react-query';
import { Plus, Settings } from 'lucide-react';
import { useCallback, useMemo, useState } from 'react';
import { useNavigate } from 'react-router';
import { sessionCafesQuery } from '@/arena/games.queries';
import { KitchenPrintAlerts } from '@/components/KitchenPrintAlerts';
import { PendingMoneyWarning } from '@/components/PendingMoneyWarning';
import { QueryView } from '@/components/QueryView';
import { SyncButton } from '@/components/SyncButton';
import { Button } from '@/components/ui/Button';
import { Screen } from '@/components/ui/Screen';
import { EmptyState } from '@/components/ui/StateMessage';
import { TabBar } from '@/components/ui/TabBar';
import { useSteadyOrder } from '@/components/use-steady-order';
import { useViewport } from '@/components/use-viewport';
import { describeArenaRate } from '@/lib/arena/rate-texts';
import type { ArenaAnswer, ArenaMap, ArenaQueueEntry, ArenaUnit, QrStartEntry } from '@/lib/arena/records';
import { unitEndingNext } from '@/lib/arena/unit-card';
import { normalizeArenaKind } from '@/lib/arena/unit-kinds';
import { nounInSentence } from '@/lib/arena/unit-names';
import {
  arenaUnitState,
  freeUnits,
  heldUnits,
  isReadyStart,
  leftArenaBills,
  readyUnits,
  type UnitState,
} from '@/lib/arena/unit-state';
import { pathOf } from '@/lib/shell/screens';
import { formatWibClock } from '@/lib/time';
import type { OpenCentralBill } from '@/services/bills/central-bill';
import { useOnArrival } from '@/components/use-on-arrival';
import { openBillsQuery } from '@/services/bills/open-bills.queries';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';
import { BoardNotices } from './BoardNotices';
import { cafeBillsOf } from './cafe-bills-of';
import { GuestArrivalSheet } from './GuestArrivalSheet';
import { useHallClock, type Hall } from './hall-clock';
import { LeftBills } from './LeftBills';
import { MarkOccupiedDialog } from './MarkOccupiedDialog';
import { SidePanel } from './SidePanel';
import { StartSessionSheet } from './StartSessionSheet';
import { Ticking } from './Ticking';
import { UnitCard } from './UnitCard';
import { UnitQrSheet } from './UnitQrSheet';

type Chip = 'semua' | 'main' | 'turnamen' | 'selesai' | 'kosong';

/**
 * Null states means no filter. 'main' takes in games by the minute and by package alike, while a
 * unit in 'tunggu' matches no chip but 'semua'.
 */
const CHIPS: { id: Chip; label: string; states: readonly UnitState[] | null }[] = [
  { id: 'semua', label: 'Semua', states: null },
  { id: 'main', label: 'Main', states: ['main', 'paket'] },
  { id: 'turnamen', label: 'Turnamen', states: ['turnamen'] },
  { id: 'selesai', label: 'Menunggu bayar', states: ['selesai'] },
  { id: 'kosong', label: 'Tersedia', states: ['kosong'] },
];

/**
 * The 'qr' view keeps only an id, so its unit is looked up again in the latest map on each render.
 * The 'mulai' and 'tandai' views keep the object they were opened with, even if a newer answer
 * arrives meanwhile.
 */
type Opened =
  | { view: 'mulai'; unit: ArenaUnit; guest?: ArenaQueueEntry }
  | { view: 'datang' }
  | { view: 'qr'; unitId: string }
  | { view: 'tandai'; entry: QrStartEntry };

/** Every unit with its clock, and beside them who waits. */
export function UnitBoard({
  answer,
  hall,
  isStale,
  onAgain,
  problem,
  onProblem,
  openBill,
  onOpenSession,
}: {
  answer: ArenaAnswer;
  hall: Hall;
  /** The server hasn't answered since. */
  isStale: boolean;
  onAgain: () => void;
  problem: string | null;
  /**
   * Null takes the message away, which is how the notice is dismissed.
   */
  onProblem: (message: string | null) => void;
  openBill: OpenCentralBill;
  onOpenSession: (sessionId: string) => void;
}) {
  const { peta: map, qr } = answer;
  const { isLargeTablet } = useViewport();
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  const bills = useQuery(openBillsQuery(outletId));
  const cafes = useQuery(sessionCafesQuery(outletId));
  const [chip, setChip] = useState<Chip>('semua');
  const [opened, setOpened] = useState<Opened | null>(null);
  const [news, setNews] = useState<string | null>(null);
  useOnArrival('kabar', setNews);
  const close = () => setOpened(null);
  const kind = normalizeArenaKind(map.jenis);
  const noun = map.sebutan_unit || 'Meja';
  // This set feeds arenaUnitState for every unit below. It and the two that follow depend on the
  // answer alone, so a change of chip or an opened sheet doesn't work them out again.
  const ready = useMemo(() => readyUnits(qr), [qr]);
  const held = useMemo(() => heldUnits(qr), [qr]);
  const free = useMemo(() => freeUnits(answer), [answer]);
  // Holds the id of the unit that ends next, which is compared with each card's id to set isNext
  // on that card.
  const next = useHallClock(hall, (now) => unitEndingNext(map.unit, now));
  // Only an explicit false turns renting off; a missing value counts as on. When off, free cards
  // take no touch and the arrival button is disabled.
  const rentsByTime = map.sewa_aktif !== false;

  // Whatever openBill resolves to is passed on, null included, so a bill that opens without a
  // message also wipes an earlier problem from the board.
  const bill = useCallback(
    async (orderId: string) => onProblem(await openBill(orderId)),
    [openBill, onProblem],
  );
  // UnitCard is memoized, so the handlers given to it keep their identity between renders. They
  // take the unit as an argument, which lets one function serve all cards; an inline arrow per
  // card would make every card render again with the board.
  const showQr = useCallback(({ unit }: ArenaUnit) => setOpened({ view: 'qr', unitId: unit.id }), []);
  const start = useCallback((unit: ArenaUnit) => setOpened({ view: 'mulai', unit }), []);
  // The assertion on sesi leans on tapOf, which hands out this handler only for a unit that has a
  // session.
  const openSession = useCallback(({ sesi }: ArenaUnit) => onOpenSession(sesi!.id), [onOpenSession]);
  const receive = useCallback(
    ({ unit }: ArenaUnit) => {
      // Takes the first ready start for this unit. One that holds the unit and has an order goes
      // to its bill, to be paid first; any other, such as one that holds the unit but has no
      // order_id, opens the dialog to mark the unit occupied. With no entry the touch does
      // nothing.
      const entry = qr.find((one) => one.unit_id === unit.id && isReadyStart(one));
      if (entry?.menahan_unit && entry.order_id) void bill(entry.order_id);
      else if (entry) setOpened({ view: 'tandai', entry });
    },
    [qr, bill],
  );
  // Tested in this order: a free unit starts a game, then any unit with a session opens it, and
  // only then does 'tunggu' lead to receive. Undefined leaves the card without its touch button,
  // as for a unit in 'selesai' without a session.
  const tapOf = (unit: ArenaUnit, state: UnitState) => {
    if (state === 'kosong') return rentsByTime ? start : undefined;
    if (unit.sesi) return openSession;
    return state === 'tunggu' ? receive : undefined;
  };

  // Each unit is paired with its state once per render, so the tab counts, the filter and the
  // cards can't disagree about it.
  const units = map.unit.map((unit) => ({ unit, state: arenaUnitState(unit, ready) }));
  const shownBy = ({ states }: (typeof CHIPS)[number]) =>
    units.filter(({ state }) => !states || states.includes(state));
  // Until the open bills have loaded this works from an empty list, so the count under 'selesai'
  // may grow when they arrive.
  const left = leftArenaBills(bills.data ?? [], answer);
  // Leftover bills have no card in the grid but still wait for payment, so they count under
  // 'selesai'. With two units in that state and three leftover bills the tab shows 5, while the
  // grid holds two cards and LeftBills lists the rest.
  const countOf = (one: (typeof CHIPS)[number]) =>
    shownBy(one).length + (one.id === 'selesai' ? left.length : 0);
  // The shown list may still hold units for which isGone is true. Those cells are drawn invisible
  // and keep their place, so the cards around them don't shift. ignoreBlindTap sits on the grid's
  // capture phase and so sees a click before any card does. The assertion on find holds as long as
  // every Chip id has a row in CHIPS.
  const { shown, isGone, ignoreBlindTap } = useSteadyOrder(
    shownBy(CHIPS.find(({ id }) => id === chip)!),
    ({ unit: { unit } }) => unit.id,
    chip,
  );
  // Built once and placed by screen size: in the aside on a large tablet, otherwise in the footer.
  // The side panel below is placed likewise, in the aside or under the grid.
  const arrive = (
    <Button
      kind="aksi"
      className="w-full"
      icon={<Plus aria-hidden />}
      disabled={!rentsByTime}
      onClick={() => setOpened({ view: 'datang' })}
    >
      Tamu Datang
    </Button>
  );
  const side = (
    <SidePanel
      answer={answer}
      free={free}
      hall={hall}
      onStart={(unit, guest) => setOpened({ view: 'mulai', unit, guest })}
      onBill={(orderId) => void bill(orderId)}
    />
  );
  // A unit that has left the map gives undefined here, and its QR sheet is then not drawn although
  // opened still names it.
  const shownQr = opened?.view === 'qr' && map.unit.find(({ unit }) => unit.id === opened.unitId);
  return (
    <div className="flex h-full">
      <div className="min-w-0 flex-1">
        <Screen
          wide
          title={`Arena · ${noun}${map.jenis === 'billiard' ? ' Billiard' : ''}`}
          subtitle={<HallLine map={map} hall={hall} />}
          aside={<BoardButtons />}
          news={
            <>
              <PendingMoneyWarning otherDevices />
              <BoardNotices
                map={map}
                isStale={isStale}
                onAgain={onAgain}
                problem={problem}
                onProblemSeen={() => onProblem(null)}
                news={news}
                onNewsSeen={() => setNews(null)}
              />
              <LeftBills cards={left} onBill={(orderId) => void bill(orderId)} />
            </>
          }
          footer={
            !isLargeTablet && (
              <div className="flex w-full flex-col gap-2 tegak:pendek:flex-row tegak:pendek:items-center">
                <KitchenPrintAlerts brief isBeside />
                {arrive}
              </div>
            )
          }
        >
          <div className="flex flex-col gap-2">
            <TabBar
              label="Keadaan"
              look="isi"
              value={chip}
              onChange={setChip}
              tabs={CHIPS.map((one) => ({
                id: one.id,
                label: (
                  <>
                    {one.label} <span className="font-tegas opacity-75">{countOf(one)}</span>
                  </>
                ),
              }))}
            />
            <QueryView query={[bills, cafes]} loading={null} />
            {map.unit.length === 0 ? (
              <EmptyState
                message={`Belum ada ${nounInSentence(noun)}. Owner menambahkannya di Pengaturan Arena.`}
              />
            ) : (
              <div
                // Two on a phone, or one where letters are so large that a clock wouldn't fit.
                className="grid grid-cols-[repeat(auto-fill,minmax(max(9em,40%),1fr))] gap-2 text-label tegak:grid-cols-3 lebar:grid-cols-4"
                onClickCapture={ignoreBlindTap}
              >
                {shown.map((one) => {
                  const { unit, state } = one;
                  // cafeDebt adds up the open cafe bills that belong to the session: bills of
                  // 20000 and 15000 give 35000. It is 0 without a session and while the bills are
                  // still loading. The key is the unit's id, so a card keeps its identity when the
                  // order changes.
                  return (
                    <div key={unit.unit.id} className={`grid ${isGone(one) ? 'invisible' : ''}`}>
                      <UnitCard
                        unit={unit}
                        kind={kind}
                        noun={noun}
                        state={state}
                        isHeld={held.has(unit.unit.id)}
                        hall={hall}
                        isNext={next === unit.unit.id}
                        cafe={unit.sesi ? cafes.data?.get(unit.sesi.id) : undefined}
                        cafeDebt={
                          unit.sesi
                            ? cafeBillsOf(unit.sesi, bills.data ?? []).reduce(
                                (sum, { total }) => sum + total,
                                0,
                              )
                            : 0
                        }
                        mayOrder={map.qr_pesan_menu !== false}
                        onTap={tapOf(unit, state)}
                        onShowQr={showQr}
                        onBill={bill}
                      />
                    </div>
                  );
                })}
              </div>
            )}
          </div>
          {!isLargeTablet && <div className="rounded-kartu bg-kertas p-4">{side}</div>}
        </Screen>
      </div>
      {isLargeTablet && (
        <aside className="flex w-75 shrink-0 flex-col py-3 pr-4">
          <div className="flex min-h-0 flex-1 flex-col rounded-kartu bg-kertas">
            <div className="min-h-0 flex-1 overflow-y-auto px-4 py-3">{side}</div>
            <div className="flex flex-col gap-2 border-t border-garis p-3">
              <KitchenPrintAlerts brief />
              {arrive}
            </div>
          </div>
        </aside>
      )}
      {opened?.view === 'mulai' && (
        <StartSessionSheet
          unit={opened.unit}
          guest={opened.guest}
          map={map}
          openBill={openBill}
          onClose={close}
        />
      )}
      {opened?.view === 'datang' && <GuestArrivalSheet map={map} onClose={close} />}
      {opened?.view === 'tandai' && (
        <MarkOccupiedDialog entry={opened.entry} onProblem={onProblem} onClose={close} />
      )}
      {shownQr && (
        <UnitQrSheet unit={shownQr} noun={noun} mayOrder={map.qr_pesan_menu !== false} onClose={close} />
      )}
    </div>
  );
}

/** The outlet's name may be long, so it comes last; a phone gives its line to the tables. */
function HallLine({ map, hall }: { map: ArenaMap; hall: Hall }) {
  const tariff = map.nama_tarif ? `Tarif ${nounInSentence(map.nama_tarif)} aktif` : 'Tarif dasar';
  // Ticking hands its own span to followHallClock, so the clock text isn't part of what HallLine
  // itself renders.
  return (
    <>
      <Ticking hall={hall} textAt={({ now }) => formatWibClock(new Date(now).toISOString())} />
      {` · ${tariff} · `}
      <b className="font-tebal text-tinta">{describeArenaRate(map.tarif_saat_ini, map.satuan_tarif)}</b>
      {map.outlet_nama && <span className="max-tegak:hidden"> · {map.outlet_nama}</span>}
    </>
  );
}

function BoardButtons() {
  const navigate = useNavigate();
  const isOwner = useAuthStore((state) => state.currentUser?.role === 'owner');
  // A phone loses both the settings and the quick sale button and keeps only the refresh. A short
  // viewport that isn't a phone keeps all of them and merely makes the refresh compact.
  const { isPhone, isShortViewport } = useViewport();
  return (
    <>
      {!isPhone && (
        <>
          {isOwner && (
            <Button
              kind="polos"
              size="sedang"
              aria-label="Pengaturan Arena"
              icon={<Settings className="size-5.5" aria-hidden />}
              onClick={() => void navigate(pathOf('arenaSettings'))}
            >
              <span className="hidden lebar:inline">Pengaturan</span>
            </Button>
          )}
          <Button size="sedang" onClick={() => void navigate(pathOf('cashier'))}>
            Jual cepat
          </Button>
        </>
      )}
      <SyncButton withTime compact={isPhone || isShortViewport} label="Refresh" />
    </>
  );
}
