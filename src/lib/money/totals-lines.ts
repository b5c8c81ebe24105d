import { positiveOrZero, serviceChargeLabel, taxLabel, type Tariff } from './order-totals';

/** The amounts of a stored order; a cart's are stored under the same names. */
export type OrderAmounts = Partial<
  Record<
    | 'subtotal'
    | 'discount_amount'
    | 'loyalty_discount_amount'
    | 'service_charge_amount'
    | 'tax_amount'
    | 'rounding_amount'
    | 'delivery_fee',
    number | null
  >
>;

export interface TotalsLine {
  of: keyof OrderAmounts;
  name: string;
  /** Says also where the prices hold it already. */
  label: string;
  value: number;
  termasuk: boolean;
  /** The line raises what the goods cost, which it may also lower. */
  plus: boolean;
}

/** From the dishes down to the total, as screens and paper list it. Lines without money are left out. */
export function orderTotalsLines(
  amounts: OrderAmounts,
  tariff: Partial<Pick<Tariff, 'tax_type' | 'tax_rate' | 'service_charge_rate'>>,
  pricesIncludeTax: boolean,
  /** Where there is room, the tax says what it is. */
  short = true,
): TotalsLine[] {
  const line = (of: keyof OrderAmounts, name: string, value: number, label = name): TotalsLine[] =>
    value === 0 && of !== 'subtotal'
      ? []
      : [
          {
            of,
            name,
            label,
            value,
            termasuk: label !== name,
            plus: value > 0 && (of === 'rounding_amount' || of === 'delivery_fee'),
          },
        ];
  const { tax_type, tax_rate = null, service_charge_rate = null } = tariff;
  const service = (included: boolean) => serviceChargeLabel(service_charge_rate, { short, included });
  const tax = (included: boolean) => taxLabel(tax_type, tax_rate, { short, included });
  return [
    ...line('subtotal', 'Subtotal', amounts.subtotal ?? 0),
    ...line('discount_amount', 'Diskon', 0 - positiveOrZero(amounts.discount_amount)),
    ...line('loyalty_discount_amount', 'Diskon Member', 0 - positiveOrZero(amounts.loyalty_discount_amount)),
    ...line(
      'service_charge_amount',
      service(false),
      positiveOrZero(amounts.service_charge_amount),
      service(pricesIncludeTax),
    ),
    ...line('tax_amount', tax(false), positiveOrZero(amounts.tax_amount), tax(pricesIncludeTax)),
    ...line('rounding_amount', 'Pembulatan', amounts.rounding_amount ?? 0),
    ...line('delivery_fee', 'Ongkos kirim', positiveOrZero(amounts.delivery_fee)),
  ];
}
