/*
 * Tests how the server's car wash answers end up in two settings of a connected tablet. The four
 * steps build on each other, because a setting that is not rewritten keeps its value from the step
 * before.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { openConnectedTablet } from '#test/central-server/connected';
import type { CentralServer } from '#test/central-server/server';
import { leaveSyncIdle } from '#test/sync-engine';
import { useAppStore } from './app.store';
import { refreshCarWashConfig } from './arena-settings';

let server: CentralServer;
beforeEach(async () => {
  server = await openConnectedTablet();
});
afterEach(leaveSyncIdle);

test('only whether vehicles may still be finished is over when the server no longer says it', async () => {
  const hear = async (config: object) => {
    void server.disturb('/api/v1/mobile/sync/cuci', { body: { data: config } });
    await refreshCarWashConfig();
    const { cuci_outlet_aktif, cuci_outlet_selesaikan } = useAppStore.getState().settings;
    return [cuci_outlet_aktif, cuci_outlet_selesaikan];
  };
  expect(await hear({ aktif: false, selesaikan: true })).toEqual(['0', '1']);
  // Without aktif the earlier '0' stays, whereas a missing selesaikan is stored as '0'. The last
  // step shows the same for an aktif of '1'.
  expect(await hear({})).toEqual(['0', '0']);
  expect(await hear({ aktif: true })).toEqual(['1', '0']);
  expect(await hear({ selesaikan: true })).toEqual(['1', '1']);
});
