import { ActionMenu } from '@/components/ui/ActionMenu';
import { PESAN_TANPA_HAK_DISKON } from '@/lib/people/hak-akses';
import { useCartStore } from '@/stores/cart.store';
import { useHasPermission } from '@/stores/hak-akses';

/** Other ways to settle the bill than by one payment now. */
export function CheckoutOptions({
  anchor,
  splitBlock,
  mixBlock,
  balanceBlock,
  onClose,
  onSplit,
  onMix,
  onPart,
  onMerge,
  onDiscount,
  onVoucher,
  onBalance,
  onPayLater,
}: {
  anchor: HTMLElement;
  /** Why the bill can't be divided, or nothing. */
  splitBlock: string;
  mixBlock: string;
  balanceBlock: string;
  onClose: () => void;
  onSplit: () => void;
  onMix: () => void;
  onPart: () => void;
  onMerge: () => void;
  onDiscount: () => void;
  onVoucher: () => void;
  onBalance: () => void;
  onPayLater: () => void;
}) {
  const isLocked = useCartStore((cart) => cart.kunciHarga !== null);
  const isSaved = useCartStore((cart) => cart.currentOrderId !== null);
  const mergeBlock = isSaved ? '' : 'Simpan jadi Bayar Nanti dulu.';
  const partBlock = mergeBlock || (isLocked ? 'Bill dengan DP tidak bisa dibagi.' : '');
  const discountBlock = useHasPermission('can_discount_order') ? '' : PESAN_TANPA_HAK_DISKON;
  return (
    <ActionMenu
      anchor={anchor}
      label="Pilihan bayar lainnya"
      onClose={onClose}
      groups={[
        [
          {
            id: 'bagi-rata',
            label: 'Bagi rata…',
            disabled: splitBlock !== '',
            description: splitBlock || undefined,
            onSelect: onSplit,
          },
          {
            id: 'bayar-campuran',
            label: 'Bayar campuran…',
            disabled: mixBlock !== '',
            description: mixBlock || 'Misalnya sebagian tunai, sisanya QRIS',
            onSelect: onMix,
          },
          {
            id: 'per-menu',
            label: 'Bayar per menu…',
            disabled: partBlock !== '',
            description: partBlock || undefined,
            onSelect: onPart,
          },
          {
            id: 'gabung',
            label: 'Gabung bill…',
            disabled: mergeBlock !== '',
            description: mergeBlock || undefined,
            onSelect: onMerge,
          },
        ],
        ...(isLocked
          ? []
          : [
              [
                {
                  id: 'diskon',
                  label: 'Diskon nota…',
                  disabled: discountBlock !== '',
                  description: discountBlock || undefined,
                  onSelect: onDiscount,
                },
                { id: 'voucher', label: 'Voucher…', onSelect: onVoucher },
              ],
            ]),
        [
          {
            id: 'saldo',
            label: 'Saldo member',
            disabled: balanceBlock !== '',
            description: balanceBlock || undefined,
            onSelect: onBalance,
          },
        ],
        [
          {
            id: 'bayar-nanti',
            label: 'Simpan jadi Bayar Nanti',
            onSelect: onPayLater,
          },
        ],
      ]}
    />
  );
}
