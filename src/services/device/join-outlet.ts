import { daftarkanPerangkat, type DeviceRegistrationResult } from './perangkat.service';
import { linkDeviceToServerOutlet } from './outlet-rekey';
import { cleanSampleDataOnce, type SampleCleanupReport } from './sample-cleanup';
import { keepSoldSamples, TELL_OF_USED_DISHES } from './sold-samples';

export interface JoinRequest {
  serverUrl: string;
  token: string;
  outletId: string;
  tabletName: string;
  businessName: string;
  outlets: readonly { id: string; name: string }[];
  /** Examples that were sold stay on the counter. */
  keepsSold?: boolean;
}

export interface Joined extends DeviceRegistrationResult {
  /** What became of the examples, when this was the first time. */
  cleanup: SampleCleanupReport | null;
}

/**
 * Registers the tablet and moves its data to the outlet that the server gives it. What the tablet shows has to be
 * read anew by whoever called.
 */
export async function joinOutlet(request: JoinRequest): Promise<Joined> {
  const { serverUrl, token, outletId, tabletName, businessName, outlets, keepsSold } = request;
  const device = await daftarkanPerangkat({
    serverUrl,
    authToken: token,
    outletId,
    namaPerangkat: tabletName,
    namaUsaha: businessName,
  });
  await linkDeviceToServerOutlet({
    serverUrl,
    outletServerId: device.outletId,
    namaOutlet: outlets.find(({ id }) => id === device.outletId)?.name,
    also: keepsSold ? [await keepSoldSamples()] : [],
  });
  // The next registration tries again.
  return { ...device, cleanup: await cleanSampleDataOnce(TELL_OF_USED_DISHES).catch(() => null) };
}
