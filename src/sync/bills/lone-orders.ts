import { priceTimesQty } from '@/lib/money/quantity';
import { textOf } from '@/lib/parse-object';
import type { PulledRow } from '@/sync/ground/statement';
import { billFactsOf, isOffBill, isSameFact, withLines, type BillCopy } from './bill-copy';
import { progressColumns } from './portions';
import type { ToldBill } from './told-bills';

/** A bill of which only the order has changed there, with the dishes that the server knew of. */
export function withKnownLines(server: BillCopy, here: BillCopy, told: ToldBill | undefined): BillCopy {
  if (server.lines.length > 0) return server;
  const isKnown = ({ synced_at }: PulledRow) => Boolean(synced_at);
  const lines = here.lines.flatMap((line): PulledRow[] => {
    if (!told) return isKnown(line) ? [line] : [];
    const quantity = told.isi[`${textOf(line.id)}.jumlah`];
    if (quantity === undefined || quantity === null) return [];
    const wasLive = told.isi[`${textOf(line.id)}.batal`] === null;
    const subtotal = priceTimesQty(Number(line.unit_price), Number(quantity));
    return [
      {
        ...line,
        // Nobody else has heard yet how far the kitchen is with it.
        ...(line.is_dirty === 1 && progressColumns({})),
        ...(quantity !== line.quantity && { quantity, subtotal }),
        ...(wasLive && { cancelled: 0, cancel_reason: null }),
      },
    ];
  });
  const isSameOff = told && isSameFact('diskon', told.isi.diskon, billFactsOf(here).diskon);
  const known = withLines(here, lines);
  return {
    ...known,
    order: server.order,
    discounts: known.discounts.filter((row) => !isOffBill(row) || isSameOff || isKnown(row)),
  };
}
