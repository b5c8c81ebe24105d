/*
 * Lists the shifts of an outlet over days chosen in the tab itself, with expected and counted
 * cash, and saves them as Excel or CSV. Before the report may load, two answers must be ready:
 * whether the user is locked to their own history, and where an open drawer cuts the range. The
 * cut range and the effective cashier then feed the central request, the local calculation and the
 * Excel export alike. The CSV is written from the rows already loaded.
 */
import { useQuery } from '@tanstack/react-query';
import { useNavigate } from 'react-router';
import { QueryView } from '@/components/QueryView';
import { ReportSourceBanner } from '@/components/ReportSourceBanner';
import { Amount } from '@/components/ui/Amount';
import { DayRangeFields, lastDays } from '@/components/ui/DayRangeFields';
import { Filters } from '@/components/ui/Filters';
import { ListRow } from '@/components/ui/ListRow';
import { Notice } from '@/components/ui/Notice';
import { Panel } from '@/components/ui/Panel';
import { SelectField } from '@/components/ui/SelectField';
import { StateTag } from '@/components/ui/StateTag';
import { useDrawerOpenSince } from '@/components/use-blind-count';
import { useHistoryPerShiftLock } from '@/components/use-history-per-shift-lock';
import { useKeptState } from '@/components/use-kept-state';
import { toCsv } from '@/lib/csv';
import { wibDayEndIso, wibDayStartIso } from '@/lib/report-period';
import { pathOf } from '@/lib/shell/screens';
import { formatDateTime, formatDay } from '@/lib/time';
import { parseShiftReport } from '@/reports/central-answers';
import { exportSourceOf } from '@/reports/report-source';
import { localShiftReport, type ShiftReportRow } from '@/reports/shifts';
import { activeUsersQuery } from '@/services/cash/shift.queries';
import { useAuthStore } from '@/stores/auth.store';
import { ExportButton } from './ExportButton';
import { ReportScreen, type ReportTabProps } from './ReportScreen';
import { useTabReport } from './use-tab-report';

/** Every drawer that was opened in days of the tab's own, with what was counted in it. */
export function ShiftReportTab({ head, outletId }: ReportTabProps) {
  // Falls back to an empty string when nobody is signed in. It is handed to both ways of saving
  // and has no part in filtering the rows.
  const userId = useAuthStore((state) => state.currentUser?.id ?? '');
  const lock = useHistoryPerShiftLock(outletId);
  // The tab ignores the period in its props and keeps its own days, beginning with the last seven.
  // The date fields report only what changed, so the change is spread over the old range to keep
  // the other end.
  const [days, setDays] = useKeptState('hari-shift', () => lastDays(7));
  const [chosen, setChosen] = useKeptState('kasir-shift', () => '');
  const { data: people = [] } = useQuery(activeUsersQuery);
  // Takes the end of the last chosen day and gives back the end that may really be used. When
  // isCut and since are both set, a notice tells the user from when shifts are held back until the
  // open drawer is closed.
  const cut = useDrawerOpenSince(outletId, wibDayEndIso(days.to));
  // The lock wins over a choice kept from earlier: with 'u2' kept and a lock on 'u1', the result
  // is 'u1'. An empty choice becomes null, which means everybody.
  const kasir = lock.lockedTo ?? (chosen || null);
  // The end comes from the cut, not from days.to. Putting the plain day end here would bring
  // held-back shifts into the report and the Excel file.
  const period = { from: wibDayStartIso(days.from), to: cut.to };
  // Loading waits for both the cut and the lock. If either were dropped from enabled, a first
  // request could go out with a range or a cashier that isn't settled yet.
  const report = useTabReport<ShiftReportRow[]>(
    { period, outletId },
    {
      jalur: 'shifts',
      bentuk: 'ReportShift',
      saringan: kasir ? { kasir } : {},
      enabled: cut.isReady && lock.isReady,
      lokal: () => localShiftReport({ outletId, ...period, userId: kasir }),
      // The rows of the central answer are filtered once more by user, so a locked user sees only
      // their own even if the answer holds others. The local calculation gets the user as an
      // argument instead.
      peta: (data) => parseShiftReport(data).filter((row) => !kasir || row.user_id === kasir),
    },
  );
  return (
    <ReportScreen
      head={head}
      action={
        <ExportButton
          disabled={!report.data?.data.length}
          save={async (kind) => {
            // Excel passes the query and the source of the loaded report on to the exporter, which
            // gets no rows from here. The import runs at the moment of saving, so its code isn't
            // needed to show the tab.
            if (kind === 'excel') {
              const { exportShiftReport } = await import('@/reports/report-exports');
              const query = { outletId, ...period, userId: kasir };
              return exportShiftReport(query, exportSourceOf(report.data), userId);
            }
            const { saveCsvToDownload } = await import('@/reports/save-csv');
            // The name carries the days as chosen, even when the cut ends the rows earlier.
            const name = `laporan-shift-${days.from}-${days.to}.csv`;
            // The non-null assertion rests on the button being disabled while there is no answer
            // or no row. Loosening that condition would make this line throw.
            return saveCsvToDownload(csvOf(report.data!.data), name, userId);
          }}
        />
      }
    >
      <Filters
        active={chosen ? 1 : 0}
        onClear={() => setChosen('')}
        summary={`${formatDay(days.from)} – ${formatDay(days.to)}`}
      >
        <DayRangeFields range={days} onChange={(change) => setDays({ ...days, ...change })} />
        <SelectField
          label="User"
          disabled={lock.lockedTo !== null}
          value={kasir ?? ''}
          onChange={setChosen}
          options={[
            { value: '', label: 'Semua' },
            ...people.map(({ id, name }) => ({ value: id, label: name })),
          ]}
        />
      </Filters>
      <ReportSourceBanner hasil={report.data} outletId={outletId} />
      {cut.isCut && cut.since && (
        <Notice tone="awas">
          Shift sejak {formatDateTime(cut.since)} belum tampil sampai laci yang masih terbuka ditutup. Owner
          dan manajer melihat semuanya.
        </Notice>
      )}
      <QueryView query={report}>
        {({ data }) =>
          data.length === 0 ? (
            <p>Tidak ada shift pada rentang ini.</p>
          ) : (
            <Panel flush>
              {data.map((shift) => (
                <ShiftRow key={shift.shift_id} shift={shift} />
              ))}
            </Panel>
          )
        }
      </QueryView>
    </ReportScreen>
  );
}

/**
 * One shift as a row that opens its summary when clicked. A null amount is written as a dash and
 * not as zero, because zero is a real count; the same goes for the difference. An open shift also
 * gets a tag.
 */
function ShiftRow({ shift }: { shift: ShiftReportRow }) {
  const navigate = useNavigate();
  const { cash_difference: difference } = shift;
  const money = (label: string, value: number | null) => (
    <span className="mr-3 inline-block">
      {label}: {value === null ? '—' : <Amount value={value} size="baris" />}
    </span>
  );
  return (
    <ListRow
      whole
      title={`${formatDateTime(shift.opened_at)} · ${shift.user_name ?? '—'}`}
      tag={shift.status === 'open' && <StateTag state="awas">Masih terbuka</StateTag>}
      detail={
        <>
          {shift.name && `${shift.name} · `}
          {money('Modal', shift.opening_cash)}
          {money('Expected', shift.closing_cash_expected)}
          {money('Actual', shift.closing_cash_actual)}
        </>
      }
      amount={
        <span className="text-right">
          <Amount value={shift.sales_total} />
          <span className={`block text-label ${differenceTone(difference)}`}>
            {difference === null ? 'Selisih —' : <>Selisih {<Amount value={difference} size="baris" />}</>}
          </span>
        </span>
      }
      onClick={() => void navigate(pathOf('shiftSummary', shift.shift_id))}
    />
  );
}

/**
 * Null is tested first, since null > 0 is false and an uncounted drawer would otherwise get the
 * warning tone of a shortage. So null is muted, 0 is good, 5000 over is informative and -5000 is a
 * warning.
 */
function differenceTone(difference: number | null): string {
  if (difference === null) return 'text-tinta-2';
  return difference === 0 ? 'text-baik' : difference > 0 ? 'text-info' : 'text-awas';
}

/**
 * Writes the raw values, with neither formatted dates nor rupiah, so the cells stay fit for
 * reckoning. The column names are given again as a list that must match the object's keys: a
 * column added to one belongs in the other too.
 */
function csvOf(shifts: readonly ShiftReportRow[]): string {
  return toCsv(
    shifts.map((shift) => ({
      tanggal: shift.opened_at,
      user: shift.user_name,
      nama: shift.name,
      modal_awal: shift.opening_cash,
      sales_total: shift.sales_total,
      expected: shift.closing_cash_expected,
      actual: shift.closing_cash_actual,
      selisih: shift.cash_difference,
      status: shift.status,
    })),
    ['tanggal', 'user', 'nama', 'modal_awal', 'sales_total', 'expected', 'actual', 'selisih', 'status'],
  );
}
