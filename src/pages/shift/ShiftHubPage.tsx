/*
 * Shows the work that can be done with the open shift, as a list of links and a button for the
 * drawer. ShiftHubPage reads the active shift and leaves the states of that read to QueryView; the
 * menu is drawn only once a shift is there. Without one, the visitor is sent to the screen that
 * opens a shift.
 */
import { ArrowLeftRight, ChevronRight, ClipboardList, Lock, type LucideIcon } from 'lucide-react';
import { Link, Navigate } from 'react-router';
import { OpenDrawerButton } from '@/components/OpenDrawerButton';
import { QueryView } from '@/components/QueryView';
import { Screen } from '@/components/ui/Screen';
import { useActiveShift } from '@/components/use-active-shift';
import { formatRupiah } from '@/lib/money/money';
import { pathOf } from '@/lib/shell/screens';
import { formatClockOrDay } from '@/lib/time';
import type { ShiftRow } from '@/services/cash/shift.service';

/** Where the work with an open drawer begins. */
export function ShiftHubPage() {
  const { activeShift: shift, isLoading, isReady, read } = useActiveShift();
  // An empty shift alone isn't enough. It is also empty before the read has finished, and
  // redirecting then would send a cashier with an open shift to the opening screen.
  if (isReady && !isLoading && !shift) return <Navigate to={pathOf('openShift')} replace />;
  return (
    <Screen back={pathOf('cashier')}>
      <QueryView query={read} rows={4}>
        {(open) => open && <OpenDrawer shift={open} />}
      </QueryView>
    </Screen>
  );
}

/**
 * Needs a shift that exists, which the caller ensures. The summary link and the drawer button
 * carry its id; the link to the cash movements doesn't, because that page looks up the active
 * shift itself.
 */
function OpenDrawer({ shift }: { shift: ShiftRow }) {
  return (
    <>
      <section className="rounded-kartu bg-baik-muda p-4 text-baik">
        <h2 className="text-judul font-tebal">Shift {shift.name} sedang buka</h2>
        <p className="mt-1">
          Sejak {formatClockOrDay(shift.opened_at)} · Modal {formatRupiah(shift.opening_cash)}
        </p>
      </section>
      <nav aria-label="Pekerjaan shift" className="flex flex-col gap-3">
        <Entry
          to={pathOf('cashMovements')}
          Icon={ArrowLeftRight}
          title="Catat kas masuk atau keluar"
          detail="Tambah receh, belanja dari laci, setoran"
        />
        <Entry
          to={pathOf('closeShift')}
          Icon={Lock}
          title="Tutup shift"
          detail="Hitung uang di laci lalu tutup"
        />
        <Entry
          to={pathOf('shiftSummary', shift.id)}
          Icon={ClipboardList}
          title="Lihat ringkasan shift"
          detail="Penjualan dan mutasi kas shift ini"
        />
      </nav>
      <OpenDrawerButton size="kartu" shiftId={shift.id} />
    </>
  );
}

/**
 * Icon is capitalised because JSX would take a lower-case name for an HTML element. Both icons are
 * hidden from screen readers, which read the title and detail as the link's name.
 */
function Entry({ to, Icon, title, detail }: { to: string; Icon: LucideIcon; title: string; detail: string }) {
  return (
    <Link to={to} className="flex min-h-18 items-center gap-4 rounded-kartu bg-kertas px-4 py-3 shadow-kartu">
      <Icon className="size-7 shrink-0 text-pilih" aria-hidden />
      <span className="min-w-0 flex-1">
        <span className="block font-tebal">{title}</span>
        <span className="block text-label text-tinta-2">{detail}</span>
      </span>
      <ChevronRight className="size-5 shrink-0 text-tinta-2" aria-hidden />
    </Link>
  );
}
