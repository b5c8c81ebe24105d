import { useQuery } from '@tanstack/react-query';
import { Plus, Tv } from 'lucide-react';
import { useEffect, useState, type ReactNode } from 'react';
import { carWashBoardQuery } from '@/arena/car-wash.queries';
import { KitchenPrintAlerts } from '@/components/KitchenPrintAlerts';
import { QueryView } from '@/components/QueryView';
import { SyncButton } from '@/components/SyncButton';
import { Button } from '@/components/ui/Button';
import { IconButton } from '@/components/ui/IconButton';
import { Notice } from '@/components/ui/Notice';
import { Screen } from '@/components/ui/Screen';
import { SegmentedChoice } from '@/components/ui/SegmentedChoice';
import { useGrowingList } from '@/components/use-growing-list';
import { useNowTicker } from '@/components/use-now-ticker';
import { useSteadyOrder } from '@/components/use-steady-order';
import { useViewport } from '@/components/use-viewport';
import {
  CAR_WASH_COLUMNS,
  carWashByStatus,
  vehicleWaitInfo,
  type CarWashConfig,
  type CarWashVehicle,
} from '@/lib/arena/car-wash';
import { messageOf } from '@/lib/message-of';
import { onSyncFinished } from '@/lib/sync-request';
import { useOrdersFromServer } from '@/components/use-orders-from-server';
import { useOpenCentralBill } from '@/pages/kasir/open-bill/use-open-central-bill';
import { useCarWashActor } from '@/stores/car-wash-actor';
import { noticeNow, useVehicleSteps } from './use-vehicle-steps';
import { VehicleCard } from './VehicleCard';
import { VehicleInDialog } from './VehicleInDialog';
import { WaitingRoomTvSheet } from './WaitingRoomTvSheet';

type Column = (typeof CAR_WASH_COLUMNS)[number];

const NOT_HERE_YET =
  'Nota cuci sudah dibuat di pusat tetapi belum sampai ke tablet. Tekan Refresh lalu coba lagi, atau tagih dari Open Bill sesudah sinkron berikutnya.';

/** Who waits, who is being washed and who can be picked up: side by side, or one after the other on a phone. */
export function VehicleQueue({
  config,
  outlet,
  business,
}: {
  config: CarWashConfig;
  outlet: string;
  /** As customers know it. */
  business: string;
}) {
  // What is ordered by phone meanwhile is billed with the wash.
  useOrdersFromServer();
  const actor = useCarWashActor();
  const board = useQuery(carWashBoardQuery(actor));
  const { refetch } = board;
  // A run of the sync may have told the server that a vehicle is paid.
  useEffect(() => onSyncFinished(() => void refetch()), [refetch]);
  const { isPhone, isShortViewport } = useViewport();
  const [chosen, setChosen] = useState<Column['status']>('antre');
  const [opened, setOpened] = useState<'masuk' | 'tv' | null>(null);
  const showTv = () => setOpened('tv');
  const close = () => setOpened(null);
  const { openBill, question } = useOpenCentralBill(NOT_HERE_YET);
  const { take, running, notice: lastTold, forget } = useVehicleSteps(actor, openBill);

  const vehicles = board.data ?? [];
  const notice = noticeNow(lastTold, vehicles);
  const columns = CAR_WASH_COLUMNS.filter(({ status }) => !isPhone || status === chosen);
  const noticed = notice && vehicles.find(({ id }) => id === notice.vehicleId);
  const isNoticeOnCard = columns.some(({ status }) => status === noticed?.status);
  const pickedUp = carWashByStatus(vehicles, 'diambil').length;
  const pickedUpLine = pickedUp > 0 && (
    <p className="text-kecil text-tinta-2">Sudah diambil dalam 12 jam terakhir: {pickedUp} kendaraan.</p>
  );
  // At the foot, where it moves no card away from under the thumb.
  const lastNotice = notice && !isNoticeOnCard && (
    <Notice
      tone={notice.failed ? 'bahaya' : 'baik'}
      action={
        <Button size="sedang" className="text-tinta" onClick={forget}>
          Tutup
        </Button>
      }
    >
      {notice.text}
    </Notice>
  );
  const takeIn = config.aktif !== false && (
    <Button kind="aksi" className="w-full" icon={<Plus aria-hidden />} onClick={() => setOpened('masuk')}>
      Kendaraan Masuk
    </Button>
  );
  // A lying phone has more room beside the title than below the queue.
  const isBesideTitle = !isPhone && isShortViewport;
  const alerts = <KitchenPrintAlerts brief isBeside={isBesideTitle} />;
  const isFootNeeded = !isPhone || Boolean(lastNotice || takeIn);
  const foot = isFootNeeded && (
    <div className="flex w-full flex-col gap-2">
      {!isBesideTitle && alerts}
      {lastNotice}
      {!isBesideTitle && takeIn}
    </div>
  );
  return (
    <Screen
      wide
      subtitle={outlet}
      aside={
        <>
          {isPhone ? (
            <IconButton label="Layar TV" icon={<Tv />} onClick={showTv} />
          ) : (
            <Button size="sedang" icon={<Tv className="size-5.5" aria-hidden />} onClick={showTv}>
              Layar TV
            </Button>
          )}
          <SyncButton withTime compact={isPhone || isShortViewport} label="Refresh" />
        </>
      }
      footer={
        isPhone
          ? foot
          : isBesideTitle && (
              <>
                {alerts}
                {takeIn}
              </>
            )
      }
    >
      {isPhone && (
        <div className="sticky top-0 z-10 -mb-2 bg-meja pb-2">
          <SegmentedChoice
            label="Kolom antrean"
            value={chosen}
            onChange={setChosen}
            options={CAR_WASH_COLUMNS.map(({ status, title }) => ({
              id: status,
              label: `${title} ${carWashByStatus(vehicles, status).length}`,
            }))}
          />
        </div>
      )}
      <QueryView
        query={board}
        failure={messageOf(board.error)}
        loading={
          <p role="status" className="text-tinta-2">
            Memuat antrean…
          </p>
        }
      >
        {() => (
          <div className="grid flex-1 grid-cols-[repeat(auto-fit,minmax(240px,1fr))] gap-3">
            {columns.map((column) => (
              <VehicleColumn
                key={column.status}
                column={column}
                vehicles={carWashByStatus(vehicles, column.status)}
                hasTitle={!isPhone}
                card={(vehicle, wait, isGone) => (
                  <VehicleCard
                    key={vehicle.id}
                    vehicle={vehicle}
                    isGone={isGone}
                    minutes={wait.menit}
                    since={wait.ket}
                    washers={config.pencuci}
                    business={business}
                    running={running?.vehicle.id === vehicle.id ? running.step : undefined}
                    disabled={running !== null}
                    notice={notice?.vehicleId === vehicle.id ? notice : null}
                    onStep={take}
                  />
                )}
              >
                {column.status === 'selesai' && !isPhone && (
                  <>
                    <div className="mt-auto">{pickedUpLine}</div>
                    {(!isBesideTitle || lastNotice) && (
                      <div className="sticky -bottom-6 -mb-6 bg-meja pt-2 pb-6">{foot}</div>
                    )}
                  </>
                )}
              </VehicleColumn>
            ))}
          </div>
        )}
      </QueryView>
      {isPhone && pickedUpLine}
      {!isFootNeeded && alerts}
      {opened === 'masuk' && (
        <VehicleInDialog
          config={config}
          actor={actor}
          business={business}
          vehicles={vehicles}
          openBill={openBill}
          onRecorded={() => void refetch()}
          onClose={close}
        />
      )}
      {opened === 'tv' && <WaitingRoomTvSheet actor={actor} outlet={outlet} onClose={close} />}
      {question}
    </Screen>
  );
}

function VehicleColumn({
  column: { status, title },
  vehicles,
  hasTitle,
  card,
  children,
}: {
  column: Column;
  vehicles: readonly CarWashVehicle[];
  hasTitle: boolean;
  card: (vehicle: CarWashVehicle, wait: ReturnType<typeof vehicleWaitInfo>, isGone: boolean) => ReactNode;
  /** Stands at its end. */
  children?: ReactNode;
}) {
  const now = useNowTicker();
  const { shown, isGone, ignoreBlindTap } = useSteadyOrder(vehicles, ({ id }) => id, status);
  const { visible, end } = useGrowingList(shown, status);
  return (
    <section aria-label={title} className="flex min-w-0 flex-col gap-2">
      <h2 className={hasTitle ? 'text-label font-tebal tracking-wide' : 'sr-only'}>
        {title.toUpperCase()} <span className="font-tegas text-tinta-2">{vehicles.length}</span>
      </h2>
      {vehicles.length === 0 && <p className="py-2 text-tinta-2">Kosong</p>}
      <ul className="relative flex flex-col gap-2" onClickCapture={ignoreBlindTap}>
        {visible.map((vehicle) => card(vehicle, vehicleWaitInfo(vehicle, now), isGone(vehicle)))}
        {end}
      </ul>
      {children}
    </section>
  );
}
