import { useQuery } from '@tanstack/react-query';
import { Inbox } from 'lucide-react';
import { drawerConnectedQuery } from '@/services/cash/drawer.queries';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';
import { recallPrinter } from '@/stores/recall-printer';
import { Button } from './ui/Button';
import { IconButton } from './ui/IconButton';
import { ListRow } from './ui/ListRow';
import { showToast } from './ui/Toast';
import { useAct } from './use-act';
import { useWithApproval } from './use-with-approval';

const OPENED_MS = 3000;
const REFUSED_MS = 8000;

/** Opens the cash drawer without a sale. Not there on a tablet that has none. */
export function OpenDrawerButton({
  size = 'kecil',
  shiftId = null,
}: {
  size?: 'kecil' | 'kartu' | 'tanda';
  shiftId?: string | null;
}) {
  const user = useAuthStore((state) => state.currentUser);
  const outletId = useAppStore((state) => state.outlet?.id ?? state.settings.outlet_id ?? null);
  const { data: isConnected } = useQuery(drawerConnectedQuery);
  const { act, busy } = useAct({ ms: REFUSED_MS });
  const { withApproval, pinPad } = useWithApproval();
  if (!isConnected || !user) return null;

  const open = () =>
    act(async () => {
      await recallPrinter(['kasir']);
      const { openDrawerManually } = await import('@/services/cash/cash-drawer.service');
      const result = await withApproval((approvedBy) =>
        openDrawerManually({ userId: user.id, approvedBy, outletId, shiftId }),
      );
      if (result.status === 'gagal') throw new Error(result.pesan);
      if (result.status === 'dilewati') throw new Error('Laci belum disambungkan di Printer dan Struk.');
      showToast('Laci terbuka', { ms: OPENED_MS });
    });
  return (
    <>
      {size === 'tanda' ? (
        <IconButton label="Buka laci" icon={<Inbox />} disabled={busy} onClick={open} />
      ) : size === 'kartu' ? (
        <ListRow
          before={<Inbox className="size-5.5 shrink-0" aria-hidden />}
          title={busy ? 'Membuka laci...' : 'Buka laci'}
          detail="Membuka laci uang tanpa transaksi. Tercatat di log."
          onClick={() => !busy && open()}
        />
      ) : (
        <Button size="sedang" className="shrink-0" busy={busy && 'Membuka...'} onClick={open}>
          Buka laci
        </Button>
      )}
      {pinPad}
    </>
  );
}
