import { useNavigate } from 'react-router';
import { ActionMenu } from '@/components/ui/ActionMenu';
import { useCartStore } from '@/stores/cart.store';

/** Other ways to settle the bill than by one payment now. */
export function CheckoutOptions({
  anchor,
  splitBlock,
  mixBlock,
  onClose,
  onSplit,
  onMix,
  onPart,
  onDiscount,
  onVoucher,
}: {
  anchor: HTMLElement;
  /** Why the bill can't be divided, or nothing. */
  splitBlock: string;
  mixBlock: string;
  onClose: () => void;
  onSplit: () => void;
  onMix: () => void;
  onPart: () => void;
  onDiscount: () => void;
  onVoucher: () => void;
}) {
  const navigate = useNavigate();
  const isLocked = useCartStore((cart) => cart.kunciHarga !== null);
  const isSaved = useCartStore((cart) => cart.currentOrderId !== null);
  const partBlock = !isSaved
    ? 'Simpan jadi Bayar Nanti dulu.'
    : isLocked
      ? 'Bill dengan DP tidak bisa dibagi.'
      : '';
  return (
    <ActionMenu
      jangkar={anchor}
      label="Pilihan bayar lainnya"
      onTutup={onClose}
      kelompok={[
        [
          {
            id: 'bagi-rata',
            label: 'Bagi rata…',
            mati: splitBlock !== '',
            keterangan: splitBlock || undefined,
            onPilih: onSplit,
          },
          {
            id: 'bayar-campuran',
            label: 'Bayar campuran…',
            mati: mixBlock !== '',
            keterangan: mixBlock || 'Misalnya sebagian tunai, sisanya QRIS',
            onPilih: onMix,
          },
          {
            id: 'per-menu',
            label: 'Bayar per menu…',
            mati: partBlock !== '',
            keterangan: partBlock || undefined,
            onPilih: onPart,
          },
          // TODO(bills): merge bills
        ],
        ...(isLocked
          ? []
          : [
              [
                { id: 'diskon', label: 'Diskon nota…', onPilih: onDiscount },
                { id: 'voucher', label: 'Voucher…', onPilih: onVoucher },
              ],
            ]),
        // TODO(sync): pay from the balance that a member has at the central server
        [
          {
            id: 'bayar-nanti',
            label: 'Simpan jadi Bayar Nanti',
            onPilih: () => void navigate('/pos?simpan=bayar-nanti'),
          },
        ],
      ]}
    />
  );
}
