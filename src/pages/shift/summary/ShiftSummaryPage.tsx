import { useQuery } from '@tanstack/react-query';
import { Download, Printer } from 'lucide-react';
import { useEffect, useState } from 'react';
import { useLocation, useNavigate, useParams } from 'react-router';
import { FigureRow, CashFigures, SalesFigures } from '@/components/ShiftFigures';
import { MaskedAmount } from '@/components/MaskedAmount';
import { QueryView } from '@/components/QueryView';
import { Amount } from '@/components/ui/Amount';
import { Button } from '@/components/ui/Button';
import { LabelValueRow } from '@/components/ui/LabelValueRow';
import { ListRow } from '@/components/ui/ListRow';
import { Notice } from '@/components/ui/Notice';
import { Panel } from '@/components/ui/Panel';
import { Screen } from '@/components/ui/Screen';
import { showToast } from '@/components/ui/Toast';
import { wayOn } from '@/components/ui/WayOn';
import { useBlindCount } from '@/components/use-blind-count';
import { useSave } from '@/components/use-save';
import { maySeeDrawerAmounts } from '@/lib/cash/blind-count';
import { toCsv } from '@/lib/csv';
import { messageOf } from '@/lib/message-of';
import { formatRupiah } from '@/lib/money/money';
import { parseInheritedOrders } from '@/lib/order/unpaid-orders';
import { isOwnerOrManager } from '@/lib/people/hak-akses';
import { pathOf } from '@/lib/shell/screens';
import { formatDateTime } from '@/lib/time';
import { saveCsvToDownload } from '@/reports/save-csv';
import { shiftSummaryExportRows } from '@/services/cash/shift-recap';
import type { ShiftSummary } from '@/services/cash/shift-summary.service';
import { shiftSummaryQuery } from '@/services/cash/shift.queries';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';
import { useCanExportData } from '@/stores/hak-akses';
import { toneOf } from '@/pages/shift/close/DrawerCounting';
import { BackupSuggestion } from './BackupSuggestion';
import { ForceClose } from './ForceClose';
import { useRecapPrint } from './use-recap-print';

const CENTS = 1;

/** What comes along from the closing, and counts only once. */
interface Arrival {
  baruDitutup?: boolean;
  perluCadangan?: boolean;
}

/** What one shift has sold, and what became of its drawer. */
export function ShiftSummaryPage() {
  const { shiftId = '' } = useParams();
  const { back, ...arrival } = useArrival();
  const user = useAuthStore((state) => state.currentUser);
  const outletId = useAppStore((state) => state.outlet?.id);
  const isBlind = useBlindCount(outletId);
  const [advisesBackup, setAdvisesBackup] = useState(arrival.perluCadangan ?? false);
  // Whether there is anything to hide depends on the shift itself, so the hidden figures come first.
  const masked = useQuery(shiftSummaryQuery(shiftId, true));
  const status = masked.data?.shift.status ?? 'open';
  const isVisible = maySeeDrawerAmounts(status, user?.role ?? null, isBlind);
  const plain = useQuery({ ...shiftSummaryQuery(shiftId, false), enabled: masked.isSuccess && isVisible });
  const summary = isVisible ? plain.data : masked.data;
  const isClosed = summary?.shift.status === 'closed';
  const recap = useRecapPrint(shiftId, Boolean(arrival.baruDitutup) && isClosed);
  if (!summary) {
    const read = masked.data ? plain : masked;
    return (
      <Screen back={back}>
        <QueryView query={read} failure={read.error ? messageOf(read.error) : undefined} />
      </Screen>
    );
  }
  return (
    <Screen
      subtitle={`${summary.shift.name || '(tanpa nama)'} · ${isClosed ? 'DITUTUP' : 'TERBUKA'}`}
      back={back}
      wide
      footer={isVisible && <Exits summary={summary} busy={recap.isBusy} onPrint={() => recap.print()} />}
    >
      {recap.notice && (
        <Notice
          tone={recap.notice.isFailure ? 'awas' : 'baik'}
          action={
            wayOn(recap.notice.text) ?? (
              <Button size="sedang" busy={recap.isBusy && 'Mencetak...'} onClick={() => recap.print()}>
                Cetak ulang
              </Button>
            )
          }
        >
          {recap.notice.text}
        </Notice>
      )}
      {!isClosed && isOwnerOrManager(user?.role) && (
        <ForceClose shiftId={shiftId} expectedCash={summary.expected_cash} />
      )}
      {isClosed && <Difference summary={summary} />}
      {isClosed && <Uncounted summary={summary} />}
      <div className="grid items-start gap-4 tegak:grid-cols-2">
        <Drawer summary={summary} isVisible={isVisible} />
        <SalesFigures title="Penjualan" totalLabel="Total" summary={summary}>
          <LabelValueRow label="Transaksi" value={summary.transaction_count} />
          <LabelValueRow label="Void / Refund" value={`${summary.void_count} / ${summary.refund_count}`} />
        </SalesFigures>
        <HandedOn summary={summary} />
        <Movements summary={summary} />
      </div>
      {advisesBackup && user && outletId && (
        <BackupSuggestion outletId={outletId} userId={user.id} onClose={() => setAdvisesBackup(false)} />
      )}
    </Screen>
  );
}

/** Read once and then taken out of the history: going back mustn't print again. */
function useArrival(): Arrival & { back: string | (() => void) } {
  const { pathname, state, key } = useLocation();
  const navigate = useNavigate();
  const [arrival] = useState<Arrival>(() => (state as Arrival | null) ?? {});
  useEffect(() => {
    if (state) void navigate(pathname, { replace: true, state: null });
  }, [state, pathname, navigate]);
  // Behind a shift that was just closed lies its counting; behind the first screen of all, nothing.
  const isAlone = arrival.baruDitutup || key === 'default';
  return { ...arrival, back: isAlone ? pathOf('cashier') : () => void navigate(-1) };
}

/** The first thing that the next one asks. */
function Difference({ summary: { shift } }: { summary: ShiftSummary }) {
  const difference = shift.cash_difference ?? 0;
  return (
    <Panel className={`flex flex-wrap items-center justify-between gap-x-4 ${toneOf(difference)}`}>
      <h2 className="text-judul font-tebal">Selisih</h2>
      <Amount value={difference} plus={difference > 0} size="uang" className="ml-auto" />
    </Panel>
  );
}

/** A drawer may be closed from afar while its tablet has no line and goes on selling. */
function Uncounted({ summary }: { summary: ShiftSummary }) {
  const later = summary.expected_cash_hitung_ulang - summary.expected_cash;
  if (!(later > CENTS)) return null;
  return (
    <Notice tone="awas">
      {formatRupiah(later)} tunai masuk ke laci ini sesudah ditutup, jadi tidak ikut dihitung. Hitung lagi
      uangnya bersama kasirnya.
    </Notice>
  );
}

function Drawer({ summary, isVisible }: { summary: ShiftSummary; isVisible: boolean }) {
  const { shift } = summary;
  const { closing_cash_actual: counted, kas_ditinggal: left } = shift;
  return (
    <CashFigures title="Kas" summary={summary} expectedLabel="Seharusnya di laci" showEmpty>
      {!isVisible && (
        <p className="text-label text-tinta-2">
          Angka kas laci yang masih terbuka hanya untuk owner dan manajer supaya laci dihitung tanpa patokan.
        </p>
      )}
      {shift.status === 'closed' && (
        <>
          <FigureRow label="Hasil hitung" value={counted ?? 0} />
          {left !== null && (
            <>
              <FigureRow label="Ditinggal di laci" value={left} />
              <FigureRow
                label={`Disetor${shift.setor_kepada ? ` kepada ${shift.setor_kepada}` : ''}`}
                value={(counted ?? 0) - left}
              />
            </>
          )}
        </>
      )}
      <LabelValueRow label="Dibuka" value={formatDateTime(shift.opened_at)} />
      <LabelValueRow label="Ditutup" value={shift.closed_at ? formatDateTime(shift.closed_at) : '—'} />
    </CashFigures>
  );
}

function HandedOn({ summary: { shift } }: { summary: ShiftSummary }) {
  const { pesanan, alasan } = parseInheritedOrders(shift.pesanan_diwariskan);
  if (pesanan.length === 0) return null;
  return (
    <Panel title="Pesanan diwariskan ke shift berikutnya">
      <ul className="divide-y divide-garis">
        {pesanan.map(({ nomor, tempat, pelanggan, total }) => (
          <li key={nomor} className="flex justify-between gap-4 py-2">
            <span className="min-w-0 wrap-anywhere">
              {[tempat, pelanggan].filter(Boolean).join(' · ')}
              <span className="block text-label text-tinta-2">{nomor}</span>
            </span>
            <Amount value={total} />
          </li>
        ))}
      </ul>
      {alasan && <p className="mt-2">Alasan: {alasan}</p>}
      <p className="mt-2 text-label text-tinta-2">
        Belum dibayar saat laci ini ditutup dan tidak termasuk penjualan shift ini.
      </p>
    </Panel>
  );
}

function Movements({ summary: { cash_mutations: movements } }: { summary: ShiftSummary }) {
  if (movements.length === 0) return null;
  return (
    <Panel title="Mutasi Kas" flush>
      {movements.map(({ id, type, description, amount, created_at }) => (
        <ListRow
          key={id}
          title={description || '(tanpa keterangan)'}
          detail={formatDateTime(created_at)}
          amount={
            <span>
              {type === 'cash_in' ? '+ ' : '− '}
              <MaskedAmount value={amount} />
            </span>
          }
        />
      ))}
    </Panel>
  );
}

function Exits({ summary, busy, onPrint }: { summary: ShiftSummary; busy: boolean; onPrint: () => void }) {
  const mayExport = useCanExportData();
  const userId = useAuthStore((state) => state.currentUser?.id ?? '');
  const { shift } = summary;
  const name = `shift-${shift.id.slice(0, 8)}-${shift.opened_at.slice(0, 10)}.csv`;
  const exporting = useSave(
    () => saveCsvToDownload(toCsv(shiftSummaryExportRows(summary), ['metric', 'value']), name, userId),
    { onDone: () => showToast(`Tersimpan: Download/${name}`) },
  );
  return (
    <div className="flex w-full flex-wrap gap-3">
      {exporting.error && <Notice tone="bahaya">Gagal ekspor: {exporting.error}</Notice>}
      {mayExport && (
        <Button
          className="flex-auto"
          icon={<Download className="size-5" />}
          busy={exporting.busy && 'Mengekspor...'}
          onClick={() => exporting.save()}
        >
          Export CSV
        </Button>
      )}
      <Button
        kind="aksi"
        className="flex-auto"
        icon={<Printer className="size-5" />}
        busy={busy && 'Mencetak...'}
        onClick={onPrint}
      >
        Print
      </Button>
    </div>
  );
}
