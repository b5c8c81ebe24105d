import { useQuery } from '@tanstack/react-query';
import { useMemo, useState, type ReactNode } from 'react';
import { useNavigate } from 'react-router';
import { KitchenPrintAlerts } from '@/components/KitchenPrintAlerts';
import { QueryView } from '@/components/QueryView';
import { Button } from '@/components/ui/Button';
import { Screen } from '@/components/ui/Screen';
import { EmptyState } from '@/components/ui/StateMessage';
import { TabBar } from '@/components/ui/TabBar';
import { useBusinessDate } from '@/components/use-business-date';
import { useViewport } from '@/components/use-viewport';
import { roomHasLayout } from '@/lib/floor/placement';
import { seatedGuestWarnings } from '@/lib/floor/table-status';
import { pathOf } from '@/lib/shell/screens';
import { floorPlanQuery, type FloorRoom } from '@/services/floor/rooms';
import { useAppStore } from '@/stores/app.store';
import { useMenuModel } from '@/stores/menu-model';
import { DepositHoldList } from './DepositHoldList';
import { FloorLegend } from './FloorLegend';
import { FloorPlanCanvas } from './FloorPlanCanvas';
import { GuestsToMove } from './GuestsToMove';
import { drawnPlan } from './plan-items';
import { TableCards } from './TableCards';
import { TableDialogs } from './TableDialogs';
import { useFloorStatus } from './use-floor-status';
import { useFloorView } from './use-floor-view';
import { useOpenedTable } from './use-opened-table';
import { useTableActions } from './use-table-actions';

/** Who sits where, who comes next, and who must leave by when. */
export function TablesPage() {
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  const plan = useQuery({ ...floorPlanQuery(outletId, useBusinessDate()), enabled: outletId !== '' });
  const { menu } = useMenuModel();
  const navigate = useNavigate();
  const { now, mealTimes, statusOf } = useFloorStatus();
  const [roomIndex, setRoomIndex] = useState(0);
  const [view, setView] = useFloorView();
  const rooms = plan.data ?? [];
  const room = rooms[roomIndex] ?? rooms[0];
  const hasLayout = room !== undefined && roomHasLayout(room);
  const showsPlan = hasLayout && view === 'denah';
  const tables = rooms.flatMap(({ meja }) => meja);
  const opened = useOpenedTable(tables);
  // Whoever was sent here for a bill finds its table around the sheet, too.
  if (opened.table && opened.table.room_id !== room?.id) {
    setRoomIndex(rooms.findIndex(({ id }) => id === opened.table!.room_id));
  }
  const actions = useTableActions(mealTimes, opened.close);
  const tap = (id: string) => {
    const table = tables.find((one) => one.id === id);
    // A free table that nobody has booked needs no sheet.
    if (table?.status === 'available' && !table.reservasi_berikut) actions.startOrder(table);
    else opened.open({ tableId: id });
  };
  const toggle = (kind: 'garis' | 'polos') =>
    hasLayout && (
      <Button kind={kind} size="sedang" onClick={() => setView(showsPlan ? 'daftar' : 'denah')}>
        {showsPlan ? 'Tampilan kartu' : 'Tampilan denah'}
      </Button>
    );
  return (
    <Screen
      wide
      news={
        <>
          <KitchenPrintAlerts brief />
          <GuestsToMove warnings={seatedGuestWarnings(tables, mealTimes, now)} />
          <DepositHoldList />
        </>
      }
      aside={
        <>
          <span className="hidden tegak:contents">{toggle('garis')}</span>
          {menu?.reservasi && (
            <Button
              size="sedang"
              className="max-tegak:px-3"
              onClick={() => void navigate(pathOf('cashierReservations'))}
            >
              Reservasi
            </Button>
          )}
          {menu?.riwayat && (
            <Button
              size="sedang"
              className="max-tegak:px-3"
              onClick={() => void navigate(pathOf('orderHistory'))}
            >
              History
            </Button>
          )}
        </>
      }
    >
      {rooms.length > 1 && (
        <TabBar
          label="Ruangan"
          look="isi"
          tabs={rooms.map(({ id, name: label }) => ({ id, label }))}
          value={room!.id}
          onChange={(id) => setRoomIndex(rooms.findIndex((one) => one.id === id))}
        />
      )}
      <QueryView query={plan} empty={<NoTables />}>
        {() =>
          room &&
          (showsPlan ? (
            <RoomPlan room={room} statusOf={statusOf} onTap={tap}>
              {toggle('polos')}
            </RoomPlan>
          ) : (
            <>
              <TableCards tables={room.meja} statusOf={statusOf} onTap={tap} />
              <span className="tegak:hidden">{toggle('polos')}</span>
            </>
          ))
        }
      </QueryView>
      <TableDialogs
        table={opened.table}
        bill={opened.bill}
        statusOf={statusOf}
        actions={actions}
        onShow={opened.show}
        onClose={opened.close}
      />
    </Screen>
  );
}

function RoomPlan({
  room,
  statusOf,
  onTap,
  children,
}: {
  room: FloorRoom;
  statusOf: Parameters<typeof drawnPlan>[1];
  onTap: (tableId: string) => void;
  children: ReactNode;
}) {
  const { isPhone, width, height } = useViewport();
  const isTurned = isPhone && height > width;
  const plan = useMemo(() => drawnPlan(room, statusOf, isTurned), [room, statusOf, isTurned]);
  return (
    <FloorPlanCanvas key={room.id} plan={plan} fillsWidth={isTurned} legend={<FloorLegend />} onTap={onTap}>
      <span className="tegak:hidden">{children}</span>
    </FloorPlanCanvas>
  );
}

function NoTables() {
  return <EmptyState title="Belum ada meja." message="Tambahkan ruangan dan meja di Kelola Meja." />;
}
