import { benchHalls } from './bench/halls';
import { benchLists } from './bench/lists';
import { benchSale } from './bench/sale';
import { benchSending } from './bench/sending';
import { benchTablet } from './bench/tablet';

/** Prints what people wait for, beside what it is measured against in the same run. */
export default async function bench(): Promise<void> {
  await benchSale();
  await benchTablet();
  await benchSending();
  await benchLists();
  await benchHalls();
}
