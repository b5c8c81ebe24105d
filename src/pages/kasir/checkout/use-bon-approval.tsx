import { useState, type ReactNode } from 'react';
import { LabelValueRow } from '@/components/ui/LabelValueRow';
import { ManagerApprovalDialog } from '@/components/ManagerApprovalDialog';
import type { Approval } from '@/lib/people/approval';
import { formatRupiah } from '@/lib/money/money';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';

/** Where the outlet wants it, an owner allows each sale on account: this debtor, this amount. */
export function useBonApproval(debtorName: string, amount: number) {
  const isWanted = useAppStore((state) => state.outlet?.bon_wajib_pemilik === 1);
  const isOwner = useAuthStore((state) => state.currentUser?.role === 'owner');
  const [given, setGiven] = useState<{ by: Approval; name: string; amount: number } | null>(null);
  const [next, setNext] = useState<(() => void) | null>(null);
  const name = debtorName.trim();
  const approverId = given?.name === name && given.amount === amount ? given.by : null;
  const isMissing = isWanted && !isOwner && approverId === null;
  const dialog: ReactNode = next && (
    <ManagerApprovalDialog
      ownerOnly
      title="Persetujuan Bon"
      message="Bon pelanggan di outlet ini wajib disetujui owner."
      details={
        <dl className="flex flex-col gap-1">
          <LabelValueRow label="Pelanggan" value={name || '-'} />
          <LabelValueRow label="Jumlah bon" value={formatRupiah(amount)} />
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
