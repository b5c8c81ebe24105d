import { useQuery } from '@tanstack/react-query';
import { Inbox } from 'lucide-react';
import { useState } from 'react';
import type { Approval } from '@/lib/people/approval';
import { messageOf } from '@/lib/message-of';
import { drawerConnectedQuery } from '@/services/cash/drawer.queries';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';
import { ManagerApprovalDialog } from './ManagerApprovalDialog';
import { Button } from './ui/Button';
import { ListRow } from './ui/ListRow';
import { showToast } from './ui/Toast';

const OPENED_MS = 3000;
const REFUSED_MS = 8000;

/** Opens the cash drawer without a sale. Not there on a tablet that has none. */
export function OpenDrawerButton({
  size = 'kecil',
  shiftId = null,
}: {
  size?: 'kecil' | 'kartu';
  shiftId?: string | null;
}) {
  const user = useAuthStore((state) => state.currentUser);
  const outletId = useAppStore((state) => state.outlet?.id ?? state.settings.outlet_id ?? null);
  const { data: isConnected } = useQuery(drawerConnectedQuery);
  const [step, setStep] = useState<'idle' | 'asking' | 'opening'>('idle');
  if (!isConnected || !user) return null;

  const open = async (approvedBy: Approval | null) => {
    setStep('opening');
    const { openDrawerManually } = await import('@/services/cash/cash-drawer.service');
    try {
      const result = await openDrawerManually({ userId: user.id, approvedBy, outletId, shiftId });
      if (result.status === 'terbuka') showToast('Laci terbuka', { ms: OPENED_MS });
      else refuse(result.status === 'gagal' ? result.pesan : 'Laci belum disambungkan di Printer dan Struk.');
    } catch (error) {
      refuse(messageOf(error));
    } finally {
      setStep('idle');
    }
  };
  const tap = async () => {
    if (step !== 'idle') return;
    setStep('opening');
    const { needsPinForManualOpen } = await import('@/services/cash/cash-drawer.service');
    if (await needsPinForManualOpen(user.role, outletId).catch(() => true)) setStep('asking');
    else await open(null);
  };
  const isBusy = step === 'opening';
  return (
    <>
      {size === 'kartu' ? (
        <ListRow
          before={<Inbox className="size-5.5 shrink-0" aria-hidden />}
          title={isBusy ? 'Membuka laci...' : 'Buka laci'}
          detail="Membuka laci uang tanpa transaksi. Tercatat di log."
          onClick={() => void tap()}
        />
      ) : (
        <Button size="sedang" className="shrink-0" busy={isBusy && 'Membuka...'} onClick={() => void tap()}>
          Buka laci
        </Button>
      )}
      {step === 'asking' && (
        <ManagerApprovalDialog
          title="Buka Laci"
          message="Membuka laci uang tanpa transaksi perlu PIN owner atau manajer."
          onCancel={() => setStep('idle')}
          onResult={({ approverUserId }) => void open(approverUserId)}
        />
      )}
    </>
  );
}

function refuse(text: string): void {
  showToast(text, { failed: true, ms: REFUSED_MS });
}
