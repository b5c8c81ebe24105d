import { useQuery } from '@tanstack/react-query';
import { useNavigate } from 'react-router';
import { KitchenPrintAlerts } from '@/components/KitchenPrintAlerts';
import { LockButton } from '@/components/LockButton';
import { PendingMoneyWarning } from '@/components/PendingMoneyWarning';
import { SyncButton } from '@/components/SyncButton';
import { QueryView } from '@/components/QueryView';
import { Amount } from '@/components/ui/Amount';
import { Drawing } from '@/components/ui/Drawing';
import { StateTag } from '@/components/ui/StateTag';
import { useBusinessDate } from '@/components/use-business-date';
import { useLowStockCount } from '@/components/use-low-stock-count';
import { useNavBadgeCounts } from '@/components/use-nav-badge-counts';
import { useScreenFacts } from '@/components/use-screen-facts';
import { useViewport } from '@/components/use-viewport';
import { ROLE_LABELS, type Role } from '@/lib/people/hak-akses';
import { buildHomeTiles, type HomeTile } from '@/lib/shell/home-tiles';
import type { ScreenFacts } from '@/lib/shell/screens';
import { loadHomeCounters, type HomeCounters } from '@/reports/home-counters';
import { useActiveShiftStore } from '@/stores/active-shift.store';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';
import { tileText, type TileText } from './home-tile-texts';
import { useHallBadges } from './use-hall-badges';

export function HomePage() {
  const facts = useScreenFacts();
  return facts && <Home facts={facts} />;
}

function Home({ facts }: { facts: ScreenFacts }) {
  const { tiles, read } = useHomeTiles(facts);
  return (
    <div className="flex h-full flex-col">
      <div className="flex min-h-0 flex-1 flex-col overflow-y-auto">
        <HomeHeader />
        <div className="px-4 pb-3 empty:hidden">
          <QueryView query={read} loading={null} />
        </div>
        <div className="grid min-h-0 flex-1 auto-rows-[minmax(max-content,1fr)] grid-cols-2 gap-3 px-4 pb-4 ceper:gap-2 ceper:pb-2 landscape:min-[768px]:grid-cols-4 lebar:gap-4 lebar:pb-6">
          {tiles.map((tile, place) => (
            <Tile key={tile.id} tile={tile} text={tile.text} counters={read.data} first={place === 0} />
          ))}
        </div>
      </div>
      {/* They come at any moment: above the tiles, they would put another one under the finger. */}
      <div className="flex max-h-[35dvh] shrink-0 flex-col gap-2 overflow-y-auto px-4 py-2 *:shrink-0 empty:hidden">
        <PendingMoneyWarning otherDevices refusals="all" />
        <KitchenPrintAlerts brief />
      </div>
    </div>
  );
}

function HomeHeader() {
  const outlet = useAppStore((state) => state.outlet?.name) ?? 'Sorvena';
  const user = useAuthStore((state) => state.currentUser);
  const { isPhone } = useViewport();
  const today = new Date(`${useBusinessDate()}T12:00:00Z`).toLocaleDateString('id-ID', {
    weekday: 'long',
    day: 'numeric',
    month: 'long',
    timeZone: 'Asia/Jakarta',
  });
  return (
    <header className="flex shrink-0 flex-wrap items-center gap-x-4 px-4 pt-3 pb-3 tegak:pt-4 ceper:pt-1 ceper:pb-1 lebar:pt-6 lebar:pb-5">
      <div className="min-w-0 flex-1">
        <h1 className="line-clamp-2 tegak:pendek:line-clamp-1 text-layar font-tebal tracking-tight ceper:text-judul">
          {outlet}
        </h1>
        <p className="text-tinta-2 ceper:truncate">
          {user?.name} · {ROLE_LABELS[user?.role as Role] ?? 'Staf'}
        </p>
      </div>
      <p className="text-tinta-2 max-tegak:order-first max-tegak:basis-full max-tegak:text-kecil">{today}</p>
      <SyncButton withTime compact={isPhone} onlyLinked />
      <LockButton />
    </header>
  );
}

function Tile({
  tile,
  text,
  counters,
  first,
}: {
  tile: HomeTile;
  text: TileText;
  counters?: HomeCounters;
  first: boolean;
}) {
  const navigate = useNavigate();
  const look = first ? 'bg-sorot text-pada-sorot' : 'bg-kertas';
  return (
    <button
      type="button"
      onClick={() => void navigate(tile.jalur)}
      className={`relative flex min-w-0 gap-2 tegak:min-h-39 ceper:min-h-29 overflow-hidden rounded-lembar p-3.5 text-left shadow-kartu active:translate-y-0.5 active:shadow-none tegak:p-5 ceper:gap-1 ceper:p-3 ${look} ${tile.lebar ? 'col-span-2 flex-row-reverse' : 'flex-col'}`}
    >
      <span
        className={`tegak:contain-size ${text.badge ? 'min-h-[1.5em]' : 'min-h-0'} min-w-0 flex-1 basis-0 ${tile.lebar ? 'max-tegak:min-h-12' : 'max-tegak:mt-[1.25em] max-tegak:h-12 max-tegak:flex-none'}`}
      >
        <Drawing
          name={text.drawing}
          className={`size-full object-contain ${tile.lebar ? 'object-right' : 'max-h-40 object-left'}`}
        />
      </span>
      {text.badge && (
        <span
          className={`absolute top-3 max-tegak:scale-85 ceper:top-2 ceper:scale-85 lebar:top-4 ${tile.lebar ? 'left-3 origin-top-left lebar:left-4' : 'right-3 origin-top-right lebar:right-4'}`}
        >
          <StateTag state={text.badge.state} large>
            {text.badge.text}
          </StateTag>
        </span>
      )}
      <span className={`flex flex-col ${tile.lebar ? 'flex-1 justify-end pt-[1.75em]' : ''}`}>
        <span className="font-tebal tracking-tight tegak:text-judul ceper:truncate ceper:text-isi lebar:text-layar tegak:portrait:text-layar">
          {text.title}
        </span>
        <span
          className={`mt-1 min-h-9 text-kecil text-balance tegak:min-h-10 tegak:text-label ceper:mt-0 ceper:min-h-0 ceper:truncate ceper:text-kecil ${first ? '' : 'text-tinta-2'}`}
        >
          {tile.id === 'hari_ini' && counters ? (
            <>
              <Amount value={counters.omzetHariIni} size="judul" className="text-tinta" /> ·{' '}
              {counters.notaHariIni} nota
            </>
          ) : (
            text.description
          )}
        </span>
      </span>
    </button>
  );
}

function useHomeTiles(screens: ScreenFacts) {
  const shiftOpen = useActiveShiftStore((state) => state.activeShift !== null);
  const lowStock = useLowStockCount();
  const tiles = buildHomeTiles({ ...screens, arena: screens.layarMeja, shiftTerbuka: shiftOpen });

  const outletId = useAppStore((state) => state.outlet?.id);
  const date = useBusinessDate();
  const hasTile = (id: HomeTile['id']) => tiles.some((tile) => tile.id === id);
  const withSales = hasTile('hari_ini');
  const read = useQuery({
    queryKey: ['beranda-lencana', outletId, date, withSales],
    queryFn: () => loadHomeCounters(outletId!, date, withSales),
    enabled: Boolean(outletId) && tiles.length > 0,
  });
  const waiting = useNavBadgeCounts({ open_bill: hasTile('tagihan'), antrean: hasTile('antrean') });
  const hall = useHallBadges({ hasCarWash: hasTile('cuci') });

  return {
    read,
    tiles: tiles.map((tile) => ({
      ...tile,
      text: tileText(tile, { screens, counters: read.data, waiting, hall, shiftOpen, lowStock }),
    })),
  };
}
