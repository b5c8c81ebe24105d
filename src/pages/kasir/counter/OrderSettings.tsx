import { useQuery } from '@tanstack/react-query';
import { Armchair, Bike, Utensils } from 'lucide-react';
import { showToast } from '@/components/ui/Toast';
import { useQuestion } from '@/components/use-question';
import { messageOf } from '@/lib/message-of';
import { activeOrderModes, orderTypeLabel } from '@/lib/order/kasir';
import { CANVASSER_EXPLAINED } from '@/lib/shell/business-types';
import { activeTableCountQuery, diningTableQuery } from '@/services/floor/tables.service';
import { useAppStore } from '@/stores/app.store';
import { useCartStore } from '@/stores/cart.store';
import { useFeatureFlags } from '@/stores/feature-flags';
import { HEADER_CONTROL, HeaderSelect } from './HeaderSelect';
import { PriceLevelControl } from './PriceLevelControl';
import { askForTable } from './TableChoice';
import { useSalePartner } from '@/pages/kasir/checkout/use-sale-partner';
import { chooseMode } from '@/pages/kasir/choose-place';

const LOCKED_BY_DEPOSIT = 'Pesanan ber-DP tidak bisa diubah di sini.';

/** How the sale is served: its mode, its table or partner, and its prices. */
export function OrderSettings() {
  const orderType = useCartStore((cart) => cart.orderType);
  const setting = useAppStore((state) => state.settings.mode_order_active);
  const isLocked = useCartStore((cart) => cart.kunciHarga !== null);
  const { table: hasTables, priceLevel: hasLevels } = useFeatureFlags();
  const { ask, question } = useQuestion();
  return (
    <>
      <HeaderSelect
        label="Mode order"
        Icon={Utensils}
        value={orderType}
        options={[...new Set([...activeOrderModes(setting), orderType])].map((mode) => ({
          value: mode,
          label: orderTypeLabel(mode),
        }))}
        lockedBy={isLocked ? LOCKED_BY_DEPOSIT : null}
        onChange={(mode) => {
          chooseMode(mode, ask).catch((error: unknown) => showToast(messageOf(error), { failed: true }));
          if (mode === 'canvasser') showToast(CANVASSER_EXPLAINED);
        }}
      />
      {orderType === 'delivery' && <PartnerSelect />}
      {orderType === 'dine_in' && hasTables && <TableButton />}
      {hasLevels && <PriceLevelControl />}
      {question}
    </>
  );
}

function PartnerSelect() {
  const { partners } = useSalePartner();
  const partnerId = useCartStore((cart) => cart.deliveryPartnerId);
  const isFixed = useCartStore((cart) => cart.isResumed || cart.items.length > 0);
  if (partners.length === 0) return null;
  return (
    <HeaderSelect
      label="Mitra antar"
      Icon={Bike}
      value={partnerId ?? ''}
      options={[
        { value: '', label: 'Antar sendiri' },
        ...partners.map(({ id, name }) => ({ value: id, label: name })),
      ]}
      lockedBy={isFixed ? 'Mitra antar hanya bisa diganti saat keranjang kosong.' : null}
      onChange={(id) => useCartStore.getState().setDeliveryPartner(id || null)}
    />
  );
}

function TableButton() {
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  const tableId = useCartStore((cart) => cart.tableId);
  const { labels } = useFeatureFlags();
  const { data: table } = useQuery(diningTableQuery(tableId));
  const { data: count = 0 } = useQuery({ ...activeTableCountQuery(outletId), enabled: outletId !== '' });
  const isLocked = useCartStore((cart) => cart.kunciHarga !== null);
  // An outlet without tables sells without one.
  if (count === 0) return null;
  return (
    <button
      type="button"
      className={HEADER_CONTROL}
      onClick={() => (isLocked ? showToast(LOCKED_BY_DEPOSIT) : askForTable('catat'))}
    >
      <Armchair aria-hidden />
      {table ? `${labels.table}: ${table.table_number}` : `Pilih ${labels.table}`}
    </button>
  );
}
