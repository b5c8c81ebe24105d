import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { QueryView } from '@/components/QueryView';
import { DayRangeFields } from '@/components/ui/DayRangeFields';
import { Avatar } from '@/components/ui/Avatar';
import { Button } from '@/components/ui/Button';
import { DataTable, type Column } from '@/components/ui/DataTable';
import { ListRow } from '@/components/ui/ListRow';
import { Panel } from '@/components/ui/Panel';
import { Screen } from '@/components/ui/Screen';
import { StateTag } from '@/components/ui/StateTag';
import { showToast } from '@/components/ui/Toast';
import { useBusinessDate } from '@/components/use-business-date';
import { useTask } from '@/components/use-task';
import { isOwnerOrManager } from '@/lib/people/hak-akses';
import { backRouteForScreen } from '@/lib/shell/menu-model';
import { untilReread } from '@/lib/rereading';
import { formatDay } from '@/lib/time';
import {
  attendanceListQuery,
  attendanceSummaryQuery,
  openAttendanceQuery,
} from '@/services/accounts/absensi.queries';
import {
  clockIn,
  clockOut,
  formatClockOut,
  formatClockTime,
  formatWorkMinutes,
  isTooLong,
  todayWibPlusDays,
  type AttendanceSummary,
  type listAttendance,
} from '@/services/accounts/absensi.service';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';
import { useMenuModel } from '@/stores/menu-model';

type Stay = Awaited<ReturnType<typeof listAttendance>>[number];

const DAYS_SHOWN = 30;
const NOTICE_MS = 3000;

/** Who came and went when. People without the right to manage staff see only themselves. */
export function AttendancePage() {
  const { menu, siap } = useMenuModel();
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  const userId = useAuthStore((state) => state.currentUser?.id ?? '');
  const seesAll = useAuthStore(
    ({ currentUser, permissions }) =>
      isOwnerOrManager(currentUser?.role ?? '') || permissions?.can_manage_staff === 1,
  );
  const today = useBusinessDate();
  const [days, setDays] = useState({});
  // Whoever comes on the next day stands in the list, too.
  const range = { from: todayWibPlusDays(1 - DAYS_SHOWN), to: todayWibPlusDays(0), ...days };
  const summary = useQuery(attendanceSummaryQuery(outletId, range.from, range.to));
  const list = useQuery(attendanceListQuery(outletId, range.from, range.to));
  const visible = (row: { user_id: string }) => seesAll || row.user_id === userId;

  return (
    <Screen
      wide
      subtitle={`Hari kerja: ${formatDay(today)}`}
      back={menu && siap ? backRouteForScreen('absensi', menu) : undefined}
    >
      <ClockCard outletId={outletId} userId={userId} today={today} />
      <div className="flex flex-wrap gap-3 *:min-w-min *:flex-1 tegak:max-w-103">
        <DayRangeFields range={range} onChange={(changes) => setDays({ ...days, ...changes })} />
      </div>
      <QueryView query={[summary, list]}>
        {([hours, stays]) => (
          <>
            <WorkingHours rows={hours.filter(visible)} />
            <Stays rows={stays.filter(visible)} withNames={seesAll} />
          </>
        )}
      </QueryView>
    </Screen>
  );
}

function ClockCard({ outletId, userId, today }: { outletId: string; userId: string; today: string }) {
  const name = useAuthStore((state) => state.currentUser?.name) ?? '—';
  const open = useQuery(openAttendanceQuery(outletId, userId));
  const staysToday = useQuery(attendanceListQuery(outletId, today, today));
  const isIn = Boolean(open.data);
  const clock = useTask(
    async () => {
      await (isIn ? clockOut(outletId, userId) : clockIn(outletId, userId));
      return isIn ? 'Absen pulang tercatat' : 'Absen masuk tercatat';
    },
    {
      fallback: 'Gagal mencatat absensi',
      onDone: async (text) => {
        // The button says the next step, so it waits until the new state is read.
        await untilReread();
        showToast(text, { ms: NOTICE_MS });
      },
      onFailed: (text) => showToast(text, { failed: true, ms: NOTICE_MS }),
    },
  );
  if (open.data === undefined || staysToday.data === undefined) {
    return <QueryView query={[open, staysToday]} rows={1} />;
  }
  return (
    <Panel className="flex flex-col gap-4 tegak:flex-row tegak:items-center">
      <div className="flex min-w-0 flex-1 items-center gap-3">
        <Avatar name={name} />
        <div className="min-w-0">
          <p className="truncate font-tebal">{name}</p>
          <p className="text-label text-tinta-2">
            {clockState(
              open.data,
              staysToday.data.find((stay) => stay.user_id === userId),
              today,
            )}
          </p>
        </div>
      </div>
      <Button
        kind="aksi"
        // Who ends yesterday's stay begins today's with the next tap, and means both.
        data-lawan={open.data && isTooLong(open.data) ? undefined : true}
        className="tegak:min-w-50"
        disabled={!userId || !outletId || open.isFetching}
        busy={clock.busy && 'Mencatat…'}
        onClick={() => clock.run()}
      >
        {isIn ? 'Absen Pulang' : 'Absen Masuk'}
      </Button>
    </Panel>
  );
}

function clockState(
  open: Pick<Stay, 'work_date' | 'clock_in'> | null | undefined,
  lastToday: Stay | undefined,
  today: string,
): string {
  if (open) {
    // Somebody who forgot to clock out must not take an earlier day's time for today's.
    const day = open.work_date === today ? '' : `${formatDay(open.work_date)} `;
    return `Masuk sejak ${day}${formatClockTime(open.clock_in)} — belum absen pulang`;
  }
  if (lastToday?.clock_out) return `Sudah absen pulang ${formatClockTime(lastToday.clock_out)}`;
  return 'Belum absen masuk hari ini';
}

function WorkingHours({ rows }: { rows: AttendanceSummary[] }) {
  return (
    <Panel title="Rekap jam kerja" flush>
      {rows.length === 0 && <p className="px-4 pb-4 text-tinta-2">Belum ada data absensi.</p>}
      {rows.map((row) => (
        <ListRow
          key={row.user_id}
          title={row.user_name}
          tag={row.open_count > 0 && <StateTag state="awas">{row.open_count} belum ditutup</StateTag>}
          detail={`${row.days_present} hari hadir`}
          amount={<strong className="shrink-0 font-tebal">{formatWorkMinutes(row.total_minutes)}</strong>}
        />
      ))}
      {rows.some((row) => row.open_count > 0) && (
        <p className="border-t border-garis px-4 py-3 text-label text-tinta-2">
          Absensi yang belum ditutup tidak dihitung ke total jam kerja, supaya angkanya tidak melebihi jam
          kerja sebenarnya.
        </p>
      )}
    </Panel>
  );
}

function Stays({ rows, withNames }: { rows: Stay[]; withNames: boolean }) {
  const columns: Column<Stay>[] = [
    { id: 'date', title: 'Tanggal', cell: (row) => formatDay(row.work_date) },
    { id: 'name', title: 'Staf', cell: (row) => row.user_name ?? '—' },
    { id: 'in', title: 'Masuk', cell: (row) => formatClockTime(row.clock_in), number: true },
    {
      id: 'out',
      title: 'Pulang',
      cell: ({ clock_in, clock_out }) => (clock_out ? formatClockOut({ clock_in, clock_out }) : 'belum'),
      number: true,
    },
  ];
  return (
    <Panel flush>
      {rows.length > 0 ? (
        <DataTable
          label="Riwayat absensi"
          columns={withNames ? columns : columns.filter(({ id }) => id !== 'name')}
          rows={rows}
          rowKey={(row) => row.id}
        />
      ) : (
        <p className="p-4 text-tinta-2">Belum ada riwayat absensi di periode ini.</p>
      )}
    </Panel>
  );
}
