import { useQuery } from '@tanstack/react-query';
import {
  Clock,
  CloudOff,
  HardDriveUpload,
  ReceiptText,
  TriangleAlert,
  X,
  type LucideIcon,
} from 'lucide-react';
import { useState } from 'react';
import { useNavigate } from 'react-router';
import { QueryView } from '@/components/QueryView';
import { IconButton } from '@/components/ui/IconButton';
import { pathOf } from '@/lib/shell/screens';
import { collectDashboardAlerts, type DashboardAlert } from '@/reports/alerts';
import { lowStockQuery } from '@/services/stock/low-stock';
import { useAuthStore } from '@/stores/auth.store';
import { useDismissedAlerts, type DismissedAlert } from '@/stores/dismissed-alerts';
import { getSyncStatus } from '@/sync/sync-status';
import { InheritedOrdersSheet } from './InheritedOrdersSheet';

/** Some alerts come with time alone. */
const AGAIN_MS = 120_000;

interface ShownAlert extends Omit<DashboardAlert, 'type'> {
  type: DismissedAlert | 'empty';
}

const AWAS = { ground: 'bg-awas-muda', ink: 'text-awas' };
const BAHAYA = { ground: 'bg-bahaya-muda', ink: 'text-bahaya' };
const INFO = { ground: 'bg-info-muda', ink: 'text-info' };
const LOOKS: Record<ShownAlert['type'], { ground: string; ink: string; Sign: LucideIcon }> = {
  empty: { ...BAHAYA, Sign: TriangleAlert },
  'low-stock-warning': { ...AWAS, Sign: TriangleAlert },
  low_stock: { ...BAHAYA, Sign: TriangleAlert },
  shift_overdue: { ...AWAS, Sign: Clock },
  pesanan_terbuka: { ...AWAS, Sign: ReceiptText },
  sync_warning: { ...INFO, Sign: CloudOff },
  backup_warning: { ...AWAS, Sign: HardDriveUpload },
};

/** What needs somebody's care, each with the way to where it is dealt with. */
export function DashboardAlerts({ outletId }: { outletId: string }) {
  const { dismissed, dismiss } = useDismissedAlerts();
  const userId = useAuthStore((state) => state.currentUser?.id ?? '');
  const [isListOpen, setListOpen] = useState(false);
  const stock = useQuery(lowStockQuery(outletId));
  const alerts = useQuery({
    queryKey: ['peringatan-dashboard', outletId, userId],
    queryFn: () => collectDashboardAlerts(outletId, userId, () => getSyncStatus(outletId)),
    enabled: outletId !== '',
    refetchInterval: AGAIN_MS,
  });
  return (
    <>
      <QueryView query={[stock, alerts]} loading={null}>
        {([levels, found]) => {
          const shown = [...stockAlerts(levels), ...found].filter(
            ({ type }) => type === 'empty' || !dismissed.has(type),
          );
          return (
            shown.length > 0 && (
              <ul aria-label="Perlu perhatian" className="overflow-hidden rounded-kartu">
                {shown.map((alert) => (
                  <AlertBar
                    key={alert.type}
                    alert={alert}
                    onDismiss={dismiss}
                    onList={() => setListOpen(true)}
                  />
                ))}
              </ul>
            )
          );
        }}
      </QueryView>
      {isListOpen && <InheritedOrdersSheet outletId={outletId} onClose={() => setListOpen(false)} />}
    </>
  );
}

function stockAlerts({ low, empty }: { low: number; empty: number }): ShownAlert[] {
  const link = { linkPath: pathOf('stock'), linkLabel: 'Lihat Inventori' };
  const alerts: ShownAlert[] = [];
  if (empty > 0) {
    const message = `${empty} bahan baku HABIS. Segera lakukan pengisian stok.`;
    alerts.push({ type: 'empty', message, ...link });
  }
  if (low > 0)
    alerts.push({ type: 'low-stock-warning', message: `${low} bahan baku stok menipis.`, ...link });
  return alerts;
}

function AlertBar({
  alert: { type, message, linkPath, linkLabel },
  onDismiss,
  onList,
}: {
  alert: ShownAlert;
  onList: () => void;
  onDismiss: (type: DismissedAlert) => void;
}) {
  const navigate = useNavigate();
  const { ground, ink, Sign } = LOOKS[type];
  return (
    <li
      className={`flex items-center gap-3 py-1 pr-2 pl-4 text-label font-tegas not-first:border-t not-first:border-tepi ${ground} ${ink}`}
    >
      <Sign className="size-5.5 shrink-0" aria-hidden />
      <button
        type="button"
        className="flex min-h-14 min-w-0 flex-1 flex-col justify-center py-1 text-left tegak:flex-row tegak:items-center tegak:justify-between tegak:gap-4"
        onClick={() => (linkPath ? void navigate(linkPath) : onList())}
      >
        <span className="text-balance">{message}</span>{' '}
        <b className="font-tebal whitespace-nowrap underline underline-offset-3">{linkLabel}</b>
      </button>
      {type === 'empty' ? (
        <span className="size-12 shrink-0" />
      ) : (
        <IconButton label="Tutup" icon={<X className={ink} />} onClick={() => onDismiss(type)} />
      )}
    </li>
  );
}
