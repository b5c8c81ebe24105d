/*
 * Gives the reports an outlet's name and tax terms without gaps: a field that is null, or an
 * outlet that isn't found, falls back to a fixed value.
 */
import { query } from '@/db/background';
import { readOutlet } from '@/db/current-outlet';

/** What stands in for an order that hasn't kept its own terms. */
export interface OutletTerms {
  name: string;
  tax_type: string;
  tax_rate: number;
  service_charge_rate: number;
  price_mode: string;
}

export async function readOutletTerms(outletId: string): Promise<OutletTerms> {
  const outlet = await readOutlet(outletId, query);
  return {
    name: outlet?.name ?? '',
    tax_type: outlet?.tax_type ?? 'pb1',
    tax_rate: outlet?.tax_rate ?? 0,
    service_charge_rate: outlet?.service_charge_rate ?? 0,
    price_mode: outlet?.price_mode ?? 'exclude',
  };
}
