import { QueryView } from '@/components/QueryView';
import { Panel } from '@/components/ui/Panel';
import { RupiahInput } from '@/components/ui/RupiahInput';
import { SelectField } from '@/components/ui/SelectField';
import { partnerPriceLevel } from '@/lib/menu/price-levels';
import { useCartStore } from '@/stores/cart.store';
import { useSalePartner } from './use-sale-partner';

/** Who carries the order, and what that costs the buyer. */
export function DeliveryPanel() {
  const { read, levels, partners, partner, partnerLevelId } = useSalePartner();
  const partnerId = useCartStore((cart) => cart.deliveryPartnerId);
  const fee = useCartStore((cart) => cart.deliveryFee);
  const levelId = useCartStore((cart) => cart.priceLevelId);
  const isLocked = useCartStore((cart) => cart.kunciHarga !== null);
  // The goods are priced already: only who sells at these prices can still take them.
  const offered = partners.filter((other) => {
    const own = partnerPriceLevel(other, levels);
    return other.id === partner?.id || !own || own === levelId;
  });
  const followsPartner = partner !== null && partnerLevelId !== null && partnerLevelId === levelId;
  return (
    <Panel title="Pengantaran" className="flex flex-col gap-3">
      <QueryView query={read} loading={null} />
      <SelectField
        label="Mitra antar"
        hint={
          followsPartner
            ? `Harga barang di nota ini mengikuti ${partner.name}, jadi mitranya tidak bisa diganti.`
            : undefined
        }
        disabled={followsPartner || isLocked}
        value={partnerId ?? ''}
        options={[
          { value: '', label: '— tanpa mitra (antar sendiri) —' },
          ...offered.map(({ id, name }) => ({ value: id, label: name })),
          // Shown as what it is, so that the order can go without it.
          ...(partnerId && !partner ? [{ value: partnerId, label: 'Mitra tidak aktif' }] : []),
        ]}
        onChange={(id) => useCartStore.getState().setDeliveryPartner(id || null)}
      />
      <RupiahInput
        label="Ongkos kirim"
        hint="Kalau uang masih dibawa mitra (COD), pilih metode bayar “Bon (Piutang)” agar kas laci tidak dianggap sudah bertambah."
        disabled={isLocked}
        value={fee > 0 ? String(fee) : ''}
        onChange={(digits) => useCartStore.getState().setDeliveryFee(Number(digits) || 0)}
      />
    </Panel>
  );
}
