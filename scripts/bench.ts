import { benchApp } from './bench/app';
import { benchSale } from './bench/sale';

/** Prints what people wait for, beside what it is measured against in the same run. */
export default async function bench(): Promise<void> {
  await benchSale();
  await benchApp();
}
