import { useQuery, useQueryClient } from '@tanstack/react-query';
import { useCallback, useMemo, useState } from 'react';
import { SyncButton } from '@/components/SyncButton';
import { QueryView } from '@/components/QueryView';
import { CountBadge } from '@/components/ui/CountBadge';
import { Notice } from '@/components/ui/Notice';
import { Screen } from '@/components/ui/Screen';
import { SegmentedChoice } from '@/components/ui/SegmentedChoice';
import { EmptyState } from '@/components/ui/StateMessage';
import { TabBar } from '@/components/ui/TabBar';
import { useAct } from '@/components/use-act';
import { useGrowingList } from '@/components/use-growing-list';
import { useHoldAutoLock } from '@/components/use-auto-lock';
import { useNowTicker } from '@/components/use-now-ticker';
import { useSave } from '@/components/use-save';
import { useViewport } from '@/components/use-viewport';
import { minutesSince, withMarkedLines, type BoardCard, type BoardItem } from '@/lib/kitchen/kitchen-board';
import { kitchenReadyCards, kitchenToMakeCards, type KitchenCard } from '@/lib/kitchen/kitchen-cards';
import { kitchenOrdersQuery } from '@/services/kitchen/kitchen-display';
import { markItemDelivered, markItemsMade, markLineReady } from '@/services/kitchen/kitchen-marks';
import { activeKitchensQuery } from '@/services/menu/kitchens';
import { useAppStore } from '@/stores/app.store';
import { useMenuModel } from '@/stores/menu-model';
import { KdsOrderCard, type KdsTab } from './KdsOrderCard';
import { PartlyReadySheet } from './PartlyReadySheet';
import { RejectItemSheet } from './RejectItemSheet';
import { useOrdersFromServer } from '@/components/use-orders-from-server';
import { useSteadyBoard } from './use-steady-board';

interface Chosen {
  card: BoardCard;
  item: BoardItem;
}

const NO_CARDS: KitchenCard[] = [];

const EMPTY = {
  antrean: {
    title: 'Tidak ada pesanan dimasak',
    message: 'Semua pesanan sudah dimasak atau belum ada pesanan masuk.',
  },
  siap: {
    title: 'Tidak ada yang menunggu diantar',
    message: 'Masakan yang ditandai siap di tab Antrean akan muncul di sini.',
  },
};

/** What the kitchen has to make and to hand out, readable from across the room. */
export function KDSPage() {
  useHoldAutoLock();
  useOrdersFromServer();
  const { isPhone, isShortViewport } = useViewport();
  const now = useNowTicker();
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  const isOffline = useAppStore((state) => state.mode !== 'online');
  const [tab, setTab] = useState<KdsTab>('antrean');
  const [view, setView] = useState<'nota' | 'barang'>('nota');
  const [chosen, setStation] = useState('');
  const { data: stations = [] } = useQuery(activeKitchensQuery(outletId));
  // One that is closed meanwhile has no button any more.
  const station = stations.some(({ id }) => id === chosen) ? chosen : '';

  const ordersQuery = kitchenOrdersQuery(outletId, station || null);
  const orders = useQuery(ordersQuery);
  const { data = NO_CARDS } = orders;
  const toMake = useMemo(() => kitchenToMakeCards(data), [data]);
  const ready = useMemo(() => kitchenReadyCards(data), [data]);
  const cards = tab === 'antrean' ? toMake : ready;
  const { shown, settle, hasJustMoved } = useSteadyBoard(cards, `${tab} ${station}`);

  const listed = useMemo(() => (view === 'nota' ? shown : shown.flatMap(oneByOne)), [shown, view]);
  const { visible, end } = useGrowingList(listed, `${tab} ${station} ${view}`);

  const canReject = useMayReject();
  const [rejected, setRejected] = useState<Chosen | null>(null);
  const [counted, setCounted] = useState<BoardItem | null>(null);
  const countSave = useSave(
    ({ item, count }: { item: BoardItem; count: number }) =>
      count >= item.qty ? markLineReady(item.id) : markItemsMade(item.id, count, false),
    { onDone: () => setCounted(null) },
  );

  const cache = useQueryClient();
  const { act } = useAct();
  const mark = useCallback(
    (lineIds: string[]) => {
      const { queryKey } = kitchenOrdersQuery(outletId, station || null);
      const kind = tab === 'antrean' ? 'ready' : 'delivered';
      act(async () => {
        await cache.cancelQueries({ queryKey });
        cache.setQueryData(queryKey, (before) => before && withMarkedLines(before, lineIds, kind));
        try {
          await (kind === 'ready' ? markLineReady(...lineIds) : markItemDelivered(...lineIds));
        } catch (failure) {
          // The dish comes back, as it stands in the books.
          void cache.invalidateQueries({ queryKey });
          throw failure;
        }
      });
    },
    [act, cache, outletId, station, tab],
  );
  const { forget } = countSave;
  const markItem = useCallback(
    (item: BoardItem) => {
      if (hasJustMoved()) return;
      if (tab === 'siap' || item.qty <= 1 || item.satuan) return mark([item.id]);
      forget();
      setCounted(item);
    },
    [forget, hasJustMoved, mark, tab],
  );
  const markCard = useCallback(
    ({ items }: BoardCard) => {
      if (!hasJustMoved()) mark(items.flatMap(({ id, selesai }) => (selesai ? [] : id)));
    },
    [hasJustMoved, mark],
  );
  const reject = useCallback(
    (card: BoardCard, item: BoardItem) => {
      if (!hasJustMoved()) setRejected({ card, item });
    },
    [hasJustMoved],
  );

  const oldest = shown.find(isUnfinished)?.kunci;
  return (
    <Screen
      wide
      subtitle={orders.data && `${toMake.length} dimasak · ${ready.length} siap diantar`}
      aside={<SyncButton compact={isPhone || isShortViewport} withTime label="Refresh" />}
    >
      <div className="flex flex-wrap items-center gap-3">
        <div className="min-w-0 flex-[1_1_18rem] max-tegak:basis-full">
          <TabBar
            look="garis"
            label="Pesanan"
            value={tab}
            onChange={setTab}
            tabs={[
              { id: 'antrean', label: <TabName name="Antrean" count={toMake.length} /> },
              { id: 'siap', label: <TabName name="Siap Diantar" count={ready.length} /> },
            ]}
          />
        </div>
        {stations.length > 0 && (
          <div className="min-w-0">
            <TabBar
              look="isi"
              label="Stasiun"
              value={station}
              onChange={setStation}
              tabs={[
                { id: '', label: 'Semua Stasiun' },
                ...stations.map(({ id, name }) => ({ id, label: name })),
              ]}
            />
          </div>
        )}
        <div className="flex-[0_1_16rem] max-tegak:basis-full">
          <SegmentedChoice
            label="Tampilan"
            value={view}
            onChange={setView}
            options={[
              { id: 'nota', label: 'Per Nota' },
              { id: 'barang', label: 'Per Barang' },
            ]}
          />
        </div>
      </div>
      {isOffline && (
        <Notice tone="putus">Mode offline: layar dapur hanya menampilkan pesanan di perangkat ini.</Notice>
      )}
      <QueryView
        query={orders}
        shown={listed}
        empty={<EmptyState drawing={tab === 'antrean' ? 'dapur' : 'kosong'} {...EMPTY[tab]} />}
      >
        {() => (
          <div className="relative grid grid-cols-[repeat(auto-fill,minmax(min(100%,352px),1fr))] items-start gap-3">
            {visible.map((card) => (
              <KdsOrderCard
                key={view === 'nota' ? card.kunci : `${card.items[0]!.id}|${card.created_at}`}
                card={card}
                tab={tab}
                minutes={minutesSince(card.created_at, now)}
                isOldest={card.kunci === oldest}
                isSingle={view === 'barang'}
                canReject={canReject}
                onMarkItem={markItem}
                onMarkCard={markCard}
                onReject={reject}
              />
            ))}
            {end}
          </div>
        )}
      </QueryView>
      {counted && (
        <PartlyReadySheet
          nama={counted.name}
          sisa={counted.qty}
          label="Siap"
          sibuk={countSave.busy}
          galat={countSave.error}
          onTutup={() => setCounted(null)}
          onTerima={(count) => countSave.save({ item: counted, count })}
        />
      )}
      {rejected && (
        <RejectItemSheet
          line={{ ...rejected.item, quantity: rejected.item.qty }}
          orderId={rejected.card.id}
          lunas={rejected.card.order_status === 'paid'}
          onBatal={() => setRejected(null)}
          onSelesai={() => {
            setRejected(null);
            settle();
          }}
        />
      )}
    </Screen>
  );
}

function TabName({ name, count }: { name: string; count: number }) {
  return (
    <>
      {name} <CountBadge count={count} tone="pilih" />
    </>
  );
}

function isUnfinished({ items }: BoardCard): boolean {
  return items.some(({ selesai }) => !selesai);
}

function oneByOne(card: BoardCard): BoardCard[] {
  return card.items.map((item) => ({ ...card, items: [item] }));
}

/** Refusing a dish touches money: that is for the counter. */
function useMayReject(): boolean {
  const { menu } = useMenuModel();
  const kind = useAppStore((state) => state.settings.device_kind);
  return menu?.stasiunDapur !== true && kind !== 'dapur' && kind !== 'bar';
}
