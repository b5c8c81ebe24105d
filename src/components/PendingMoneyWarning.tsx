import { useQuery } from '@tanstack/react-query';
import { useNavigate } from 'react-router';
import { isOwnerOrManager } from '@/lib/people/hak-akses';
import { pathOf } from '@/lib/shell/screens';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';
import {
  pendingDeviceText,
  pendingPaymentsBrief,
  pendingPaymentsText,
  unsentMoneyQuery,
} from '@/sync/ground/pending-money';
import { SyncButton } from './SyncButton';
import { QueryView } from './QueryView';
import { Button } from './ui/Button';
import { Notice } from './ui/Notice';
import { useBetweenSales } from './use-between-sales';
import { useViewport } from './use-viewport';

/** Money becomes overdue by the clock alone. */
const REREAD_MS = 20_000;

const NONE_REFUSED = { count: 0, text: [] };

interface WarningProps {
  otherDevices?: boolean;
  /** It comes and goes between two sales only. */
  aboveMenu?: boolean;
  /** Which refusals of the server to tell of; none where the screen itself lists them. */
  refusals?: 'money' | 'all' | 'none';
}

/** Payments that the central server doesn't know. Draws nothing when all is well. */
export function PendingMoneyWarning({ className = '', ...wanted }: WarningProps & { className?: string }) {
  const mayMend = useAuthStore((state) => isOwnerOrManager(state.currentUser?.role));
  const { isPhone, isShortViewport } = useViewport();
  const isBrief = isPhone || isShortViewport;
  const { news, isSettled, read } = useNews(wanted, mayMend);
  if (!news) return <QueryView query={read} loading={null} />;
  const { overdue, refused, others, settings, devices } = news;
  return (
    <div className={`flex shrink-0 flex-col gap-2 ${isSettled ? 'invisible' : ''} ${className}`}>
      {overdue.jumlah > 0 && (
        <Notice tone="bahaya" action={<SyncButton withTime inSentence compact={isBrief} label="Refresh" />}>
          {(isBrief ? pendingPaymentsBrief : pendingPaymentsText)(overdue)}
        </Notice>
      )}
      {refused.count > 0 && (
        <Notice tone="bahaya" action={mayMend && <LookIntoIt />}>
          {isBrief ? refused.text[0] : refused.text.join(' ')}
          {!mayMend && ' Beri tahu owner atau manajer.'}
        </Notice>
      )}
      {others > 0 && (
        <Notice tone="awas" action={<LookIntoIt />}>
          {others} data ditolak pusat. Datanya tetap aman di tablet ini.
        </Notice>
      )}
      {settings !== null && (
        <Notice tone="awas" action={<LookIntoIt />}>
          {isBrief && settings ? settings : `Pengaturan outlet dari tablet ini tidak dipakai. ${settings}`}
        </Notice>
      )}
      {devices.map((device) => (
        <Notice key={device.id} tone="awas">
          {pendingDeviceText(device)}
        </Notice>
      ))}
    </div>
  );
}

/** What there is to tell. During a sale it stays as it was, or leaves its place empty once all has settled itself. */
function useNews({ otherDevices, aboveMenu = false, refusals = 'money' }: WarningProps, mayMend: boolean) {
  const outletId = useAppStore((state) => state.outlet?.id ?? state.settings.outlet_id ?? '');
  const isLinked = useAppStore((state) => state.settings.sync_server_ready === '1');
  const now = useQuery({
    ...unsentMoneyQuery(outletId),
    enabled: isLinked && outletId !== '',
    refetchInterval: REREAD_MS,
  });
  const read = useBetweenSales(now, aboveMenu);
  const newsIn = (found: typeof now.data) => {
    if (!found || !isLinked) return null;
    const refused = refusals === 'none' ? NONE_REFUSED : found.refused;
    // The same list names them all: one way to it is enough.
    const others = refusals === 'all' && mayMend && refused.count === 0 ? found.refusedOthers : 0;
    const settings = refusals === 'all' && mayMend ? found.refusedSettings : null;
    const devices = otherDevices ? found.devices : [];
    const count = found.overdue.jumlah + refused.count + others + Number(settings !== null) + devices.length;
    return count > 0 ? { overdue: found.overdue, refused, others, settings, devices } : null;
  };
  return { news: newsIn(read.data), isSettled: !newsIn(now.data), read };
}

/** To the list of all that is refused, with the way out for each. */
function LookIntoIt() {
  const navigate = useNavigate();
  return (
    <Button size="sedang" className="text-tinta" onClick={() => void navigate(pathOf('connection'))}>
      Periksa
    </Button>
  );
}
