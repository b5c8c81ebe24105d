import { lazy, Suspense, type ReactNode } from 'react';
import { Navigate, useNavigate } from 'react-router';
import { shiftGateDecision } from '@/lib/cash/shift-gate';
import { fetchLater } from '@/lib/fetch-later';
import { pathOf } from '@/lib/shell/screens';
import { useAuthStore } from '@/stores/auth.store';
import { QueryView } from './QueryView';
import { Button } from './ui/Button';
import { EmptyState } from './ui/StateMessage';
import { useActiveShift } from './use-active-shift';

/** Not part of the first download. */
const KitchenPrintAlerts = lazy(() =>
  fetchLater(async () => ({ default: (await import('./KitchenPrintAlerts')).KitchenPrintAlerts })),
);

/** Screens that take money stand behind an open shift. */
export function ShiftGate({ children }: { children: ReactNode }) {
  const role = useAuthStore((state) => state.currentUser?.role ?? null);
  const { activeShift, read, ...state } = useActiveShift();
  const decision = shiftGateDecision({ role, ...state, adaShift: activeShift !== null });
  if (decision === 'lanjut') return children;
  if (decision === 'panel-atasan') return <SuperiorPanel />;
  if (decision !== 'memuat') return <Navigate to={decision} replace />;
  return (
    <QueryView
      query={read}
      loading={<p className="grid h-full place-items-center text-tinta-2">Memuat status shift...</p>}
    />
  );
}

function SuperiorPanel() {
  const navigate = useNavigate();
  return (
    <div className="flex h-full flex-col">
      <EmptyState
        drawing="laci"
        title="Shift belum dibuka"
        message="Untuk memulai transaksi, buka shift terlebih dahulu."
        action={
          <div className="flex flex-col gap-2">
            <Button kind="aksi" onClick={() => void navigate(pathOf('openShift'))}>
              Buka Shift Sekarang
            </Button>
            <Button kind="polos" onClick={() => void navigate(pathOf('home'))}>
              Lewati, kembali ke beranda
            </Button>
          </div>
        }
      />
      {/* Who closed the drawer elsewhere may have missed money. */}
      <Suspense fallback={null}>
        <KitchenPrintAlerts className="px-4 py-2" />
      </Suspense>
    </div>
  );
}
