import { onCommitted, type CommittedChange } from '@/lib/committed';

/** The one place that knows what follows a stored change, in this order. */
export function followCommits(): () => void {
  return onCommitted(follow);
}

function follow(_change: CommittedChange): void {
  // TODO(printing): open the drawer for cash that came in or goes out; tell the kitchen what is new or called off
  // TODO(printing): print the receipt of a paid order after its kitchen tickets
  // TODO(arena): issue and print the coupons that a paid order earns, after its receipt
  // TODO(floor): complete the reservation that a paid order came from
  // TODO(guest): mark what the guest has paid by phone for a bill paid by QRIS as received
  // TODO(sync): ask for a run at once
}
