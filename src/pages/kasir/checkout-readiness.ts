import { useQuery } from '@tanstack/react-query';
import { activeTableCountQuery } from '@/services/tables/tables.service';
import { useAppStore } from '@/stores/app.store';
import { useCartStore } from '@/stores/cart.store';
import { useFeatureFlags } from '@/stores/feature-flags';
import { useHasPermission } from '@/stores/hak-akses';

export interface CheckoutReadiness {
  ok: boolean;
  reason: string;
  /** The buyer's field that is missing. */
  kolom?: 'customerName' | 'customerPhone' | 'customerAddress';
}

/** Whether the sale may go to payment, and if not, the first thing that is missing. */
export function useCheckoutReadiness(isBuyerOptional: boolean): CheckoutReadiness {
  const cart = useCartStore();
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  const maySettle = useHasPermission('can_settle_payment');
  const { table: hasTables } = useFeatureFlags();
  const { data: tableCount } = useQuery({
    ...activeTableCountQuery(outletId),
    enabled: hasTables && outletId !== '',
  });
  if (cart.items.length === 0) return blocked('Keranjang kosong');
  if (!maySettle) {
    return blocked('Pelayan tidak bisa menerima pembayaran — simpan ke meja, kasir yang menutup');
  }
  const needsTable = cart.orderType === 'dine_in' && hasTables && !cart.tableId && !cart.isResumed;
  if (needsTable && tableCount !== 0) return blocked('Pilih meja dulu');
  if (cart.orderType === 'delivery' && !isBuyerOptional) {
    if (!cart.customerName.trim()) return blocked('Nama wajib (delivery)', 'customerName');
    if (!cart.customerPhone.trim()) return blocked('HP wajib (delivery)', 'customerPhone');
    if (!cart.customerAddress.trim()) return blocked('Alamat wajib (delivery)', 'customerAddress');
  }
  return { ok: true, reason: '' };
}

function blocked(reason: string, kolom?: CheckoutReadiness['kolom']): CheckoutReadiness {
  return { ok: false, reason, ...(kolom ? { kolom } : {}) };
}
