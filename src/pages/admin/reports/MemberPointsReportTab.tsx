/*
 * Shows members' loyalty points in two views: what each member holds, or what was earned and spent
 * per day in the period. The tab keeps only the choice of view; Balances and Flow each run their
 * own query and draw their own figures and table. Just one of them is mounted at a time, so the
 * query of the other view doesn't start until someone switches to it. Totals come from the query
 * results rather than from adding up the rows.
 */
import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { QueryView } from '@/components/QueryView';
import { SegmentedChoice } from '@/components/ui/SegmentedChoice';
import { EmptyState } from '@/components/ui/StateMessage';
import { formatDay } from '@/lib/time';
import { pointsBalanceQuery, pointsUsageQuery } from '@/reports/local-reports.queries';
import { ReportFigures } from './ReportFigures';
import { ReportScreen, type ReportTabProps } from './ReportScreen';
import { ReportTable } from './ReportTable';

/**
 * For figures that go into text or tiles: 12500 becomes 12.500.
 */
const number = (value: number) => value.toLocaleString('id-ID');

/** What members have collected, or what came and went in the period. */
export function MemberPointsReportTab({ head, period, outletId }: ReportTabProps) {
  // Starts with the balances, so the flow of the period is asked for only after a switch.
  const [view, setView] = useState<'saldo' | 'pemakaian'>('saldo');
  return (
    <ReportScreen head={head}>
      <SegmentedChoice
        label="Tampilan poin"
        value={view}
        onChange={setView}
        options={[
          { id: 'saldo', label: 'Saldo Poin' },
          { id: 'pemakaian', label: 'Terbit & Terpakai' },
        ]}
      />
      {view === 'saldo' ? <Balances outletId={outletId} /> : <Flow outletId={outletId} period={period} />}
    </ReportScreen>
  );
}

/**
 * Takes no period: balances aren't tied to the dates chosen above, so changing those leaves this
 * view as it is. The last column needs both the missing points and the name of the next tier: 250
 * points short of a tier called Gold reads "kurang 250 → Gold". The points are compared with null
 * and not tested for truth, so 0 missing points still names the next tier instead of claiming the
 * highest one.
 */
function Balances({ outletId }: { outletId: string }) {
  // Without an outlet the query stays pending and asks for nothing, so the rows aren't read before
  // an outlet is known.
  const members = useQuery({ ...pointsBalanceQuery(outletId), enabled: outletId !== '' });
  return (
    <QueryView query={members}>
      {({ rows, total_points, member_count }) =>
        rows.length === 0 ? (
          <EmptyState title="Belum ada member terdaftar." message="Daftarkan lewat menu Member & Poin." />
        ) : (
          <>
            <ReportFigures
              main={{ label: 'Total Poin Beredar', value: number(total_points) }}
              others={[{ label: 'Member Aktif', value: number(member_count) }]}
            />
            <ReportTable
              label="Poin member"
              rows={rows}
              rowKey={(row) => row.member_id}
              columns={(of) => [
                of.text('member', 'Member', (row) =>
                  row.phone ? `${row.member_name} · ${row.phone}` : row.member_name,
                ),
                of.text('tier', 'Tier', (row) => row.tier_name ?? '—'),
                of.count('poin', 'Poin', (row) => row.total_points),
                of.text('lanjut', 'Menuju Tier Berikutnya', (row) =>
                  row.points_to_next !== null && row.next_tier_name
                    ? `kurang ${number(row.points_to_next)} → ${row.next_tier_name}`
                    : 'tier tertinggi',
                ),
              ]}
              note="Poin dipakai untuk naik tier, bukan ditukar jadi potongan rupiah. Karena itu saldo poin bukan kewajiban uang dan tidak dihitung di laba rugi."
            />
          </>
        )
      }
    </QueryView>
  );
}

/**
 * Earned points get a plus sign even when they are 0, while a day without spending shows a dash. A
 * day with 1200 earned and 300 spent reads "+1.200" and "−300". The net figure is taken from the
 * row and not worked out here, so it is up to the query to keep the three in agreement.
 */
function Flow({ outletId, period }: Pick<ReportTabProps, 'outletId' | 'period'>) {
  // The period is part of what is asked, so other dates bring another result; the outlet is
  // required just as for the balances.
  const flow = useQuery({ ...pointsUsageQuery(outletId, period), enabled: outletId !== '' });
  return (
    <QueryView query={flow}>
      {({ daily, total_earned, total_spent, active_members }) =>
        daily.length === 0 ? (
          <EmptyState message="Belum ada pergerakan poin di periode ini." />
        ) : (
          <>
            <ReportFigures
              main={{ label: 'Poin Terbit', value: number(total_earned) }}
              others={[
                { label: 'Poin Terpakai', value: number(total_spent) },
                { label: 'Member Bertransaksi', value: number(active_members) },
              ]}
            />
            <ReportTable
              label="Poin per hari"
              rows={daily}
              rowKey={(row) => row.date}
              columns={(of) => [
                of.text('tanggal', 'Tanggal', (row) => formatDay(row.date)),
                of.quantity('terbit', 'Terbit', (row) => `+${number(row.points_earned)}`),
                of.quantity('terpakai', 'Terpakai', (row) =>
                  row.points_spent > 0 ? `−${number(row.points_spent)}` : '—',
                ),
                of.count('bersih', 'Bersih', (row) => row.net),
              ]}
            />
          </>
        )
      }
    </QueryView>
  );
}
