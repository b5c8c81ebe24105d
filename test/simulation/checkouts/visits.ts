import { memberBase } from '@/lib/money/order-totals';
import type { CartLine } from '@/lib/order/cart-line';
import type { Cart } from '@/stores/cart.store';
import type { Business } from '#test/central-server/business';
import { discountOf } from '#test/simulation/dishes';
import type { Hand } from '#test/simulation/pairs/hand';
import { sellOnBirthday } from '#test/simulation/pairs/matters';
import { BY_WEIGHT } from '#test/simulation/pairs/menu';
import { weighAnew } from '#test/simulation/pairs/weighed-anew';
import type { Tablet } from '#test/simulation/tablet';
import type { Way } from './cashier';

const MEMBER = 'anggota-0';
const GIFTS = { birthday: 20, everyday: 5 };
const PHONE = '0812345670';
const TIP = 5000;
const FEE = 7000;
const PARTNER = 'mitra';
const LEVEL = 'antar';
/** A partner who pays for the guests does so in one way only. */
const PARTNERS_WAY = 'lewat-antar';
const WITH_NAMES: readonly Way[] = ['qris', 'edc', 'transfer'];
/** Of the two dishes, where the partner brings them. */
const PARTNERS_PRICES = [41_000, 33_000];
/** From there on a superior has to allow a discount: a tenth of what was weighed first is less. */
const MOST_DISCOUNT = 6000;
const MUCH = 2.875;

type Share = (table: string, row: Readonly<Record<string, string | number | null>>) => void;

/** What is special about the guest who pays, beside the bill. */
export interface Visit {
  /** What the owner has set up, on the server and all tablets. */
  prepare?: (share: Share, dishes: readonly string[], way: Way) => void;
  settings?: Readonly<Record<string, string>>;
  /** What a dish on Budi's bill is like; the first or the second. */
  dish?: (line: CartLine, index: number) => CartLine;
  entries?: Partial<Cart>;
  /** What staff do once all tablets know of it. */
  before?: typeof weighAnew;
  /** Whenever a bill has come to the checkout. */
  arrive?: (hand: Hand) => Promise<unknown> | void;
  /** Which part of the bill a member gets off, and which once the year's discount was given elsewhere. */
  gifts?: { birthday: number; everyday: number };
  /** What another tablet does besides. */
  meanwhile?: (other: Hand) => Promise<string>;
  /** Nobody else has a tablet, or a server to ask. */
  isAlone?: true;
  /** Somebody takes the money for the same bill at another tablet. */
  isAtTwoTills?: true;
}

export const VISITS = {
  'as always': {},
  'on a birthday': {
    prepare: (share) => {
      const { everyday: discount_pct, birthday: birthday_discount_pct } = GIFTS;
      share('loyalty_tiers', {
        id: 'perunggu',
        discount_pct,
        birthday_discount_pct,
        birthday_window_days: 7,
      });
      share('loyalty_members', { id: MEMBER, birth_date: '1990-03-04' });
    },
    gifts: GIFTS,
    arrive: findMember,
    meanwhile: celebrateElsewhere,
  },
  'for something that is weighed': {
    settings: { discount_approval_threshold_amount: String(MOST_DISCOUNT) },
    prepare: (share, [, id]) => share('menu_items', { id: id!, ...BY_WEIGHT }),
    dish: (line, index) => (index === 1 ? weighed(line) : line),
    before: weighAnew,
    arrive: weighMore,
  },
  'with a tip': {
    arrive: ({ tablet, counter }) =>
      tablet.app.useCartStore.getState().enterPayment({ tip: String(TIP), waiterId: counter.owner }),
  },
  'for a courier': {
    prepare: (share, dishes, way) => {
      share('price_levels', { id: LEVEL, name: 'Antar', outlet_id: null, is_default: 0, is_active: 1 });
      for (const [index, price] of PARTNERS_PRICES.entries()) {
        share('price_level_prices', {
          id: `harga-${index}`,
          level_id: LEVEL,
          item_id: dishes[index]!,
          price,
        });
      }
      const isNamed = WITH_NAMES.includes(way);
      if (isNamed)
        share('payment_methods', { id: PARTNERS_WAY, name: 'Antar', settlement_type: way, is_active: 1 });
      share('delivery_partners', {
        id: PARTNER,
        price_level_id: LEVEL,
        payment_method_id: isNamed ? PARTNERS_WAY : null,
      });
    },
    dish: (line, index) => {
      const price = PARTNERS_PRICES[index];
      return price ? { ...line, base_unit_price: price, unit_price: price } : line;
    },
    entries: { orderType: 'delivery', deliveryPartnerId: PARTNER, priceLevelId: LEVEL, deliveryFee: FEE },
  },
  'without a server': { isAlone: true },
  'at two tills': { isAtTwoTills: true },
} satisfies Record<string, Visit>;

export type VisitName = keyof typeof VISITS;
export const visitNamed = (name: VisitName): Visit => VISITS[name];

/** Before the first tablet is switched on. */
export function prepareVisit(
  { prepare, settings = {} }: Visit,
  way: Way,
  business: Business,
  tablets: readonly Tablet[],
): void {
  const { records } = business.sync;
  const dishes = tablets[0]!.database.selectValues(
    'SELECT id FROM menu_items WHERE is_active = 1 AND is_bundle = 0 ORDER BY sort_order, name, id LIMIT 2',
  );
  const share: Share = (table, row) => {
    const whole = { ...records.find(table, row.id)?.data, ...row } as Parameters<Share>[1];
    records.store(table, whole);
    const columns = Object.keys(whole);
    const sql = `INSERT OR REPLACE INTO ${table} (${columns.join()}) VALUES (${columns.map(() => '?').join()})`;
    for (const { database } of tablets) database.exec({ sql, bind: Object.values(whole) });
  };
  prepare?.(share, dishes as string[], way);
  for (const setting of Object.entries(settings)) {
    const sql = 'INSERT OR REPLACE INTO app_settings (key, value) VALUES (?, ?)';
    for (const { database } of tablets) database.exec({ sql, bind: setting });
  }
}

/** A café on its own. */
export function leaveServer({ database }: Tablet): void {
  database.exec(`DELETE FROM app_settings WHERE key LIKE 'device_%' OR key IN ('server_url', 'outlet_pusat_id');
    UPDATE app_settings SET value = '0' WHERE key = 'sync_server_ready'`);
}

/** The same member may buy something there, too: only one of the sales gets the year's discount. */
async function celebrateElsewhere({ tablet: { app }, counter, book, random }: Hand): Promise<string> {
  if (random(2) > 0) return 'sees nobody else';
  await sellOnBirthday({ app, counter, about: MEMBER });
  const [dish] = await app.cartOf(2);
  book.add('ordered', dish!.menu_item_id, 2);
  book.add('paid', dish!.menu_item_id, 2);
  return 'gives the member the year’s discount';
}

/** As staff do it at the checkout, with the number that the guest tells. */
async function findMember({ tablet: { app }, counter }: Hand): Promise<void> {
  const { items, orderDiscount, setLoyaltyInfo } = app.useCartStore.getState();
  const found = await app.lookupMemberBenefits(counter.outlet.id, PHONE, memberBase(items, orderDiscount));
  setLoyaltyInfo(found!);
}

function weighed(line: CartLine): CartLine {
  const quantity = 1.25;
  const amount = (line.unit_price * quantity) / 10;
  const discount = { ...discountOf(amount), value_type: 'percent', value: 10 } as const;
  return { ...line, quantity, satuan: 'kg', discount };
}

/** Some want more of it once they see it. */
function weighMore({ tablet: { app }, random }: Hand): void {
  const { items, updateQty } = app.useCartStore.getState();
  const line = items.find(({ satuan }) => satuan);
  if (line && random(2) === 0) updateQty(line.line_id, MUCH);
}
