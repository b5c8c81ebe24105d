import { Notice } from '@/components/ui/Notice';
import { useNowTicker } from '@/components/use-now-ticker';
import { formatDateTime } from '@/lib/time';
import { isLongBefore } from '@/services/cash/wrong-date';
import { useActiveShiftStore } from '@/stores/active-shift.store';

/** An empty battery may set the date back amid a shift, and only whoever opens one is told of it there. */
export function WrongDateNotice() {
  const opened = useActiveShiftStore(({ activeShift }) => activeShift?.opened_at);
  const now = useNowTicker();
  if (!opened || !isLongBefore(now, opened)) return null;
  return (
    <Notice tone="bahaya">
      Tanggal tablet ini {formatDateTime(new Date(now))}. Shift ini dibuka {formatDateTime(opened)}. Periksa
      dulu di setelan tablet, supaya penjualannya tidak masuk ke hari lain.
    </Notice>
  );
}
