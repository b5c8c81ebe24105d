import { logAction } from '@/db/audit';
import type { Approval } from '@/lib/people/approval';

/** Tells who allowed a sale on account, where only an owner may. */
export function logBonApproval(bon: {
  userId: string;
  orderId: string;
  approvedBy: Approval;
  pelanggan: string;
  jumlah: number;
}): Promise<void> {
  const { userId, orderId, approvedBy, pelanggan, jumlah } = bon;
  return logAction({
    category: 'order',
    action: 'bon_disetujui_pemilik',
    userId,
    targetId: orderId,
    targetType: 'order',
    approvedBy,
    detail: { pelanggan, jumlah },
  });
}
