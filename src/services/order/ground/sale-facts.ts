import { readOutlet } from '@/db/current-outlet';
import type { Query } from '@/db/database';
import type { Tables } from '@/db/rows';
import { readSettings } from '@/db/settings';
import { DISCOUNT_LIMIT_KEYS } from '@/lib/money/discount-limit';
import type { AppliedDiscount, CartLine } from '@/lib/order/cart-line';
import type { StaffActor } from '@/lib/people/kebijakan-staf';
import { readPeople } from '@/services/accounts/rights/person';
import { listPriceLevels, type PriceLevelRow } from '@/services/menu/price-level.service';
import { distinct, readMenu, readRows, type MenuFacts } from '@/services/order/ground/menu-facts';

export const SALE_SETTINGS = [
  ...DISCOUNT_LIMIT_KEYS,
  'shift_required',
  'device_kind',
  'device_id',
  'device_code',
  'sync_server_ready',
] as const;
export type SaleSettings = Partial<Record<(typeof SALE_SETTINGS)[number], string>>;

/** All that the rules of a sale ask the database about, as it was in one moment. */
export interface SaleFacts {
  settings: SaleSettings;
  outlet: Tables['outlets'] | null;
  /** The shift whose drawer takes the money. */
  shift: Tables['shifts'] | null;
  person: (userId: string | null | undefined) => StaffActor | null;
  menu: MenuFacts;
  /** The outlet's own price levels and the shared ones. */
  levels: readonly PriceLevelRow[];
  /** Of any outlet, switched off or not. */
  partners: ReadonlyMap<string, Tables['delivery_partners']>;
  customers: ReadonlyMap<string, Tables['customers']>;
  members: ReadonlyMap<string, Tables['loyalty_members']>;
  /** The named ways to pay that are switched on. */
  providers: readonly Tables['payment_methods'][];
  vouchers: ReadonlyMap<string, Tables['vouchers']>;
  promotions: ReadonlyMap<string, Tables['promotions']>;
}

type Ids = readonly (string | null | undefined)[];

export interface SaleSubject {
  outletId: string | null;
  shiftId?: string | null;
  items: readonly CartLine[];
  orderDiscount: AppliedDiscount | null;
  priceLevelId: string | null;
  /** Who acts, and who has approved something; the approvers of discounts are found by themselves. */
  people: Ids;
  partners?: Ids;
  customers?: Ids;
  members?: Ids;
}

export async function readSale(read: Query, sale: SaleSubject): Promise<SaleFacts> {
  const { outletId, items, orderDiscount } = sale;
  const approvers = [orderDiscount, ...items.map((line) => line.discount)].map(
    (discount) => discount?.approved_by,
  );
  const rows = <Table extends Parameters<typeof readRows>[1]>(table: Table, ids: Ids = []) =>
    readRows(read, table, distinct(ids));
  const [settings, outlet, shifts, person, menu, levels, partners, customers, members, providers, discounts] =
    await Promise.all([
      readSettings(SALE_SETTINGS, read),
      readOutlet(outletId, read),
      rows('shifts', [sale.shiftId]),
      readPeople(read, [...sale.people, ...approvers]),
      readMenu(read, items, sale.priceLevelId),
      listPriceLevels(outletId, read),
      rows('delivery_partners', sale.partners),
      rows('customers', sale.customers),
      rows('loyalty_members', sale.members),
      read<Tables['payment_methods']>('SELECT * FROM payment_methods WHERE is_active = 1'),
      readDiscountSources(read, orderDiscount),
    ]);
  const shift = shifts.get(sale.shiftId ?? '') ?? null;
  return {
    settings,
    outlet,
    shift,
    person,
    menu,
    levels,
    partners,
    customers,
    members,
    providers,
    ...discounts,
  };
}

export async function readDiscountSources(
  read: Query,
  discount: AppliedDiscount | null,
): Promise<Pick<SaleFacts, 'vouchers' | 'promotions'>> {
  const vouchers = await readRows(read, 'vouchers', distinct([discount?.voucher_id]));
  const ids = [discount?.promotion_id, ...[...vouchers.values()].map((voucher) => voucher.promotion_id)];
  return { vouchers, promotions: await readRows(read, 'promotions', distinct(ids)) };
}
