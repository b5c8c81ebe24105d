import { useQuery } from '@tanstack/react-query';
import { useShallow } from 'zustand/react/shallow';
import { activeTableCountQuery } from '@/services/floor/tables.service';
import { useAppStore } from '@/stores/app.store';
import { useCartStore, type Cart } from '@/stores/cart.store';
import { useFeatureFlags } from '@/stores/feature-flags';
import { useHasPermission } from '@/stores/hak-akses';

export interface CheckoutReadiness {
  ok: boolean;
  reason: string;
  /** What is missing: the table, or a field of the buyer. */
  kolom?: 'tableId' | 'customerName' | 'customerPhone' | 'customerAddress';
}

/** Whether the sale may go to payment, and if not, the first thing that is missing. */
export function useCheckoutReadiness(isBuyerOptional: boolean): CheckoutReadiness {
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  const maySettle = useHasPermission('can_settle_payment');
  const { table: hasTables } = useFeatureFlags();
  const { data: tableCount } = useQuery({
    ...activeTableCountQuery(outletId),
    enabled: hasTables && outletId !== '',
  });
  // Only what is missing counts here: a screen that follows the whole cart is drawn at every tap.
  return useCartStore(
    useShallow((cart) =>
      readinessOf(cart, { isBuyerOptional, maySettle, needsTable: hasTables && tableCount !== 0 }),
    ),
  );
}

function readinessOf(
  cart: Cart,
  {
    isBuyerOptional,
    maySettle,
    needsTable,
  }: { isBuyerOptional: boolean; maySettle: boolean; needsTable: boolean },
): CheckoutReadiness {
  if (cart.items.length === 0) return blocked('Keranjang kosong');
  if (!maySettle) {
    return blocked('Pelayan tidak bisa menerima pembayaran — simpan ke meja, kasir yang menutup');
  }
  if (cart.orderType === 'dine_in' && needsTable && !cart.tableId && !cart.isResumed) {
    return blocked('Pilih meja dulu', 'tableId');
  }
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
