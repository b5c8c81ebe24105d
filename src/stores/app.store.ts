/*
 * Holds the connection mode, the current outlet and all settings in memory, as a copy of what the
 * database says. hydrateFromDb fills it, and until then the store shows offline, no outlet and no
 * settings. Every setter writes to the database first and changes the state afterwards, so a
 * failed write leaves the state as it was. Code that changes the settings table in another way has
 * to call one of the two reloads before the store shows it.
 */
import { replaceEqualDeep } from '@tanstack/react-query';
import { create } from 'zustand';
import { CLOCK_LEAD_KEY, recallClockLead } from '@/lib/server-clock';
import { alamatServerDiizinkan, PESAN_ALAMAT_SERVER } from '@/lib/web/alamat-server';
import { clearCachedOutletId, readOutlet } from '@/db/current-outlet';
import { getFirst, query, runBatch } from '@/db/database';
import type { Tables } from '@/db/rows';
import { settingUpsertStatement } from '@/db/settings';
import { PESAN_TABLET_TERIKAT_OUTLET, readBoundServerOutletId } from '@/services/central/bound-outlet';

export type ConnectionMode = 'offline' | 'online';

interface AppState {
  mode: ConnectionMode;
  outlet: Tables['outlets'] | null;
  /** Every row of the settings table; a key without a row is absent. */
  settings: Record<string, string | null>;
  hydrated: boolean;
  hydrateFromDb: () => Promise<void>;
  /** Rereads the settings alone, after a sync run has changed some. */
  muatUlangSetelan: () => Promise<void>;
  getSetting: (key: string, fallback?: string) => string;
  setMode: (mode: ConnectionMode) => Promise<void>;
  setSetting: (key: string, value: string) => Promise<void>;
  switchOutlet: (outletId: string) => Promise<void>;
}

export const useAppStore = create<AppState>()((set, get) => ({
  mode: 'offline',
  outlet: null,
  settings: {},
  hydrated: false,

  async hydrateFromDb() {
    // The settings come first because they name the outlet to read. A stored mode other than
    // 'online', or none, counts as offline.
    const settings = await readAllSettings();
    recallClockLead(settings[CLOCK_LEAD_KEY]);
    const outlet = settings.outlet_id ? await readOutlet(settings.outlet_id) : null;
    clearCachedOutletId();
    // Taken after the last await, so that the comparison is with the state as it is now.
    const held = get();
    // What is the same stays the same object: every screen hangs on these two.
    set({
      mode: settings.mode === 'online' ? 'online' : 'offline',
      outlet: replaceEqualDeep(held.outlet, outlet),
      settings: replaceEqualDeep(held.settings, settings),
      hydrated: true,
    });
  },

  async muatUlangSetelan() {
    const settings = await readAllSettings();
    // The fields mode and outlet are not derived anew here, even if their rows have changed; that
    // takes hydrateFromDb.
    set({ settings: replaceEqualDeep(get().settings, settings) });
  },

  // The fallback stands in for an absent key or null only; a stored empty string is returned as it
  // is.
  getSetting: (key, fallback = '') => get().settings[key] ?? fallback,

  async setMode(mode) {
    await runBatch([settingUpsertStatement('mode', mode)]);
    set({ mode, settings: { ...get().settings, mode } });
  },

  async setSetting(key, value) {
    // An empty address passes unchecked, which is how the server is removed.
    if (key === 'server_url' && value !== '' && !alamatServerDiizinkan(value))
      throw new Error(PESAN_ALAMAT_SERVER);
    await runBatch([settingUpsertStatement(key, value)]);
    set({ settings: { ...get().settings, [key]: value } });
  },

  async switchOutlet(outletId) {
    const outlet = await readOutlet(outletId);
    if (!outlet) throw new Error('Outlet tidak ditemukan.');
    await assertMayLeaveOutlet(outletId);
    // Id and name go in one batch, as they describe the same outlet.
    await runBatch([
      settingUpsertStatement('outlet_id', outletId),
      settingUpsertStatement('outlet_name', outlet.name),
    ]);
    clearCachedOutletId();
    set({ outlet, settings: { ...get().settings, outlet_id: outletId, outlet_name: outlet.name } });
  },
}));

/**
 * The checks ask the database, and count shifts and orders of any outlet. A tablet bound to one
 * outlet may still switch to that very outlet, provided no shift or order is open.
 */
async function assertMayLeaveOutlet(outletId: string): Promise<void> {
  const bound = await readBoundServerOutletId();
  if (bound && bound !== outletId) throw new Error(PESAN_TABLET_TERIKAT_OUTLET);
  if (await getFirst(`SELECT 1 FROM shifts WHERE status = 'open' LIMIT 1`)) {
    throw new Error('Tutup shift dulu sebelum berpindah outlet.');
  }
  const unpaid = await getFirst<{ n: number }>(`SELECT COUNT(*) AS n FROM orders WHERE status = 'open'`);
  if (unpaid && unpaid.n > 0) {
    throw new Error(`Masih ada ${unpaid.n} order belum dibayar. Selesaikan dulu sebelum pindah outlet.`);
  }
}

async function readAllSettings(): Promise<Record<string, string>> {
  const rows = await query<{ key: string; value: string }>('SELECT key, value FROM app_settings');
  return Object.fromEntries(rows.map(({ key, value }) => [key, value]));
}
