import { useState } from 'react';
import type { useWithApproval } from '@/components/use-with-approval';
import type { Approval } from '@/lib/people/approval';
import { formatRupiah } from '@/lib/money/money';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';

/** Where the outlet wants it, an owner allows each sale on account: this debtor, this amount. */
export function useBonApproval(
  debtorName: string,
  amount: number,
  askSuperior: ReturnType<typeof useWithApproval>['askSuperior'],
) {
  const isWanted = useAppStore((state) => state.outlet?.bon_wajib_pemilik === 1);
  const isOwner = useAuthStore((state) => state.currentUser?.role === 'owner');
  const [given, setGiven] = useState<{ by: Approval; name: string; amount: number } | null>(null);
  const name = debtorName.trim();
  const approverId = given?.name === name && given.amount === amount ? given.by : null;
  const isMissing = isWanted && !isOwner && approverId === null;
  /** Who has allowed it; null where nobody does. */
  const ask = async () => {
    if (!isMissing) return { bonApprovedBy: approverId };
    const by = await askSuperior('Bon pelanggan di outlet ini wajib disetujui owner.', {
      ownerOnly: true,
      title: 'Persetujuan Bon',
      details: [
        ['Pelanggan', name || '-'],
        ['Jumlah bon', formatRupiah(amount)],
      ],
    });
    if (by) setGiven({ by, name, amount });
    return by && { bonApprovedBy: by };
  };
  return { approverId, isMissing, ask };
}
