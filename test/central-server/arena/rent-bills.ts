import { textOf } from '@/lib/parse-object';
import type { Business } from '#test/central-server/business';
import { addLine, newBill } from '#test/central-server/sync/new-bill';
import type { Row } from '#test/central-server/sync/records';
import type { Game } from './hall';

export const RENT_ITEM_ID = 'sewa-arena';
const RENT_VARIANT_ID = 'sewa-arena-main';

/** An ordinary open order with the note and the one line by which tablets know it as rent. */
export function billRent(
  business: Business,
  outletId: string,
  { id: gameId, guest }: Pick<Game, 'id' | 'guest'>,
  unitName: string,
  rent: { label: string; amount: number },
): string {
  const order = newBill(business, {
    outlet_id: outletId,
    notes: `Sewa ${unitName}`,
    arena_sesi_id: gameId,
    arena_meja: unitName,
    customer_name: guest.name,
    customer_phone: guest.phone,
    tagihan_tamu_id: guest.billId ?? null,
  });
  const name = `Sewa ${unitName}`;
  addLine(business, order.id, { ...rentItem(business), name }, 1, {
    variant_id: RENT_VARIANT_ID,
    variant_name: rent.label,
    unit_price: rent.amount,
    subtotal: rent.amount,
  });
  return textOf(order.id);
}

/** Nobody can choose it from the menu; without it, tablets would take a line of rent for a dish at a wrong price. */
function rentItem({ sync: { records } }: Business): Row {
  const known = records.find('menu_items', RENT_ITEM_ID)?.data;
  if (known) return known;
  records.store('menu_items', {
    id: RENT_ITEM_ID,
    name: 'Sewa',
    base_price: 0,
    is_active: 0,
    is_available: 1,
    is_taxable: 0,
    is_service_charged: 0,
    is_bundle: 0,
    hpp_mode: 'manual',
    jenis_item: 'jasa',
  });
  records.store('item_variants', {
    id: RENT_VARIANT_ID,
    item_id: RENT_ITEM_ID,
    name: 'Main',
    price: 0,
    is_active: 0,
    hpp_delta: 0,
  });
  return records.find('menu_items', RENT_ITEM_ID)!.data;
}
