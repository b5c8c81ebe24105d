import { useQuery } from '@tanstack/react-query';
import { partnerPaymentMethod, partnerPriceLevel } from '@/lib/menu/price-levels';
import { activePartnersQuery } from '@/services/customers/delivery-partner.service';
import { activePaymentMethodsQuery } from '@/services/menu/master-data.service';
import { priceLevelsQuery } from '@/services/menu/price-level.service';
import { useAppStore } from '@/stores/app.store';
import { useCartStore } from '@/stores/cart.store';

/** Who delivers this sale, and what follows from it. */
export function useSalePartner() {
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  const isDelivery = useCartStore((cart) => cart.orderType === 'delivery');
  const partnerId = useCartStore((cart) => cart.deliveryPartnerId);
  const enabled = isDelivery && outletId !== '';
  const partnersRead = useQuery({ ...activePartnersQuery(outletId), enabled });
  const methodsRead = useQuery({ ...activePaymentMethodsQuery(outletId), enabled });
  const levelsRead = useQuery(priceLevelsQuery(outletId));
  const partners = partnersRead.data ?? [];
  const levels = levelsRead.data ?? [];
  const partner = (isDelivery && partners.find(({ id }) => id === partnerId)) || null;
  return {
    read: [partnersRead, methodsRead, levelsRead] as const,
    partners: isDelivery ? partners : [],
    partner,
    levels,
    partnerLevelId: partnerPriceLevel(partner, levels),
    /** The partner collects the money, so nobody needs to find the buyer. */
    isBuyerOptional: partnerPaymentMethod(partner, methodsRead.data ?? []) !== null,
  };
}
