import { useState, type ReactNode } from 'react';
import { ManagerApprovalDialog } from '@/components/ManagerApprovalDialog';
import { formatRupiah } from '@/lib/money';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';

/** Where the outlet wants it, an owner allows each sale on account: this debtor, this amount. */
export function useBonApproval(debtorName: string, amount: number) {
  const isWanted = useAppStore((state) => state.outlet?.bon_wajib_pemilik === 1);
  const isOwner = useAuthStore((state) => state.currentUser?.role === 'owner');
  const [given, setGiven] = useState<{ by: string; name: string; amount: number } | null>(null);
  const [next, setNext] = useState<(() => void) | null>(null);
  const name = debtorName.trim();
  const approverId = given?.name === name && given.amount === amount ? given.by : null;
  const isMissing = isWanted && !isOwner && approverId === null;
  const dialog: ReactNode = next && (
    <ManagerApprovalDialog
      hanyaPemilik
      title="Persetujuan Bon"
      message="Bon pelanggan di outlet ini wajib disetujui owner."
      rincian={
        <dl className="grid grid-cols-[auto_1fr] gap-x-4 gap-y-1 text-label">
          <dt className="text-tinta-2">Pelanggan</dt>
          <dd className="text-right font-tegas">{name || '-'}</dd>
          <dt className="text-tinta-2">Jumlah bon</dt>
          <dd className="text-right font-tegas">{formatRupiah(amount)}</dd>
        </dl>
      }
      onCancel={() => setNext(null)}
      onResult={({ approverUserId }) => {
        setGiven({ by: approverUserId, name, amount });
        setNext(null);
        next();
      }}
    />
  );
  return { approverId, isMissing, ask: (then: () => void) => setNext(() => then), dialog };
}
