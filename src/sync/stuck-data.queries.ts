import { queryOptions } from '@tanstack/react-query';
import { listQuarantineGroups } from '@/services/device/quarantine-decisions';
import { listRejectedProposals } from './pull/decisions';
import { readPullHoldStatus } from './pull/held-rows';
import { listPendingPulls } from './pull/pending';
import { REFERENCE_MISSING_TEXT } from './ground/pending-texts';
import { listFailedPushOrders, listFailedPushRows } from './push/refusals';
import { nameRows } from './row-names';

export const stuckDataQuery = (outletId: string) =>
  queryOptions({
    queryKey: ['data-tertahan', outletId],
    queryFn: () => readStuckData(outletId),
  });

/** Everything that has come to a halt between this tablet and the central server. */
async function readStuckData(outletId: string) {
  const proposals = await listRejectedProposals();
  return {
    failedOrders: await listFailedPushOrders(outletId),
    failedRows: await nameRows(await listFailedPushRows()),
    proposals: await nameRows(proposals.map((one) => ({ ...one, baris_id: one.barisId }))),
    held: await readPullHoldStatus(),
    quarantine: await listQuarantineGroups(),
    pendingPulls: (await listPendingPulls()).filter(({ pesan }) => pesan !== REFERENCE_MISSING_TEXT),
  };
}
