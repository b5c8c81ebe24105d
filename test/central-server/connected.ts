import { runBatch } from '@/db/database';
import { settingUpsertStatement } from '@/db/settings';
import { ALAMAT_SERVER_BAWAAN } from '@/lib/web/alamat-server';
import { linkDeviceToServerOutlet } from '@/services/device/outlet-rekey';
import { refusalPace } from '@/sync/push/refusals';
import { connectTablet, OUTLET_ID } from '#test/accounts';
import { openTestDatabase } from '#test/database';
import { reachCentralServer } from './reach';
import type { CentralServer } from './server';

/** A tablet with the sample business, which its owner has connected to the server. */
export async function openConnectedTablet(): Promise<CentralServer> {
  await openTestDatabase({ sample: true });
  return connectToServer();
}

/** The same for a business that has begun to sell. */
export async function connectToServer(): Promise<CentralServer> {
  // The runs of a test stand for one a minute.
  refusalPace.ms = 0;
  await linkDeviceToServerOutlet({
    serverUrl: ALAMAT_SERVER_BAWAAN,
    outletServerId: OUTLET_ID,
    namaOutlet: 'Pusat',
  });
  await connectTablet(ALAMAT_SERVER_BAWAAN);
  await runBatch([settingUpsertStatement('device_id', 'perangkat-1')]);
  return reachCentralServer();
}
