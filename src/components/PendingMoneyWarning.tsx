import { useQuery } from '@tanstack/react-query';
import { useNavigate } from 'react-router';
import { isOwnerOrManager } from '@/lib/people/hak-akses';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';
import { pendingDeviceText, pendingPaymentsText, unsentMoneyQuery } from '@/sync/push/pending-money';
import { SyncButton } from './SyncButton';
import { Button } from './ui/Button';
import { Notice } from './ui/Notice';
import { useViewport } from './use-viewport';

/** Money becomes overdue by the clock alone. */
const REREAD_MS = 20_000;

/** Payments that the central server doesn't know. Draws nothing when all is well. */
export function PendingMoneyWarning({
  otherDevices,
  refusedBelow,
  className = '',
}: {
  otherDevices?: boolean;
  /** The screen itself lists what the server refuses. */
  refusedBelow?: boolean;
  className?: string;
}) {
  const outletId = useAppStore((state) => state.outlet?.id ?? state.settings.outlet_id ?? '');
  const isLinked = useAppStore((state) => state.settings.sync_server_ready === '1');
  const { isPhone, isShortViewport } = useViewport();
  const { data } = useQuery({
    ...unsentMoneyQuery(outletId),
    enabled: isLinked && outletId !== '',
    refetchInterval: REREAD_MS,
  });
  if (!data || !isLinked) return null;
  const { overdue } = data;
  const refused = refusedBelow ? 0 : data.refused;
  const devices = otherDevices ? data.devices : [];
  if (overdue.jumlah + refused + devices.length === 0) return null;
  return (
    <div className={`flex shrink-0 flex-col gap-2 ${className}`}>
      {overdue.jumlah > 0 && (
        <Notice
          tone="bahaya"
          action={<SyncButton withTime compact={isPhone || isShortViewport} label="Refresh" />}
        >
          {pendingPaymentsText(overdue)}
        </Notice>
      )}
      {refused > 0 && <RefusedPayments count={refused} />}
      {devices.map((device) => (
        <Notice key={device.id} tone="awas">
          {pendingDeviceText(device)}
        </Notice>
      ))}
    </div>
  );
}

function RefusedPayments({ count }: { count: number }) {
  const navigate = useNavigate();
  const mayMend = useAuthStore((state) => isOwnerOrManager(state.currentUser?.role));
  return (
    <Notice
      tone="bahaya"
      action={
        mayMend && (
          <Button size="sedang" className="text-tinta" onClick={() => void navigate('/settings/connection')}>
            Periksa
          </Button>
        )
      }
    >
      {count} pembayaran ditolak pusat. Uangnya tetap tercatat di tablet ini.
      {!mayMend && ' Beri tahu owner atau manajer.'}
    </Notice>
  );
}
