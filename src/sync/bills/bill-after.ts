import { derivedId } from '@/lib/derived-id';
import { splitNote } from '@/lib/order/bill-notes';
import { textOf } from '@/lib/parse-object';
import { NO_AMOUNTS } from '@/services/order/bill/totals-columns';
import type { PulledRow } from '@/sync/ground/statement';
import type { BillChange } from './bill-change';
import { opened } from './bill-status';

/** Each bill has its own. */
const OF_THE_BILL = {
  server_order_number: null,
  owner_device_id: null,
  batal_disetujui_oleh: null,
  batal_disetujui_pada: null,
  synced_at: null,
  push_alasan: null,
  asal_pusat: 0,
  push_gagal: 0,
  versi_lokal: 0,
};

/**
 * A bill that has ended isn't opened again, since the server may keep it closed. What is due anew after it, because of
 * what became of another bill, stands on one that follows from both: each tablet that finds it writes the same.
 */
export function billAfter(
  ended: PulledRow,
  cause: PulledRow,
  changes: ReadonlyMap<string, BillChange>,
): BillChange {
  const id = derivedId(textOf(ended.id), textOf(cause.id));
  const number = textOf(ended.local_order_number);
  const order = {
    ...opened(ended),
    ...NO_AMOUNTS,
    ...OF_THE_BILL,
    id,
    local_order_number: `${number}-2`,
    notes: splitNote(number),
  };
  const empty = { order, lines: [], modifiers: [], components: [], discounts: [] };
  return changes.get(id) ?? { before: empty, server: null, now: empty };
}
