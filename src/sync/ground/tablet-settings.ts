/*
 * Carries the tablet's rules between the text values of app_settings and the columns of the
 * server's outlet, in both directions by one list of pairs. pushTabletSettings sends them out and
 * then stores the device's id as a mark; areSettingsSent reads that mark, for whoever is about to
 * take the server's copy. On the way in, an outlet is split: outletRowOf keeps what belongs in its
 * table, and serverSettingsStatements turns the rest into settings.
 */
import { query, runBatch } from '@/db/background';
import type { BatchStatement } from '@/db/database';
import { readSettings, settingUpsertStatement } from '@/db/settings';
import { BUSINESS_TYPE_CODES, ORDER_MODES, parseOrderModes } from '@/lib/shell/business-types';
import { nowIso } from '@/lib/time';
import { askServer } from '@/services/central/ask-server';
import type { TABLET_SETTING_KEYS } from '@/services/settings/app-settings.service';
import type { PulledRow } from './statement';
import { sqlValueOf } from './server-values';

/**
 * The key added here never goes out with tabletSettingsPayload.
 */
type SettingKey = (typeof TABLET_SETTING_KEYS)[number] | 'qr_boleh_pesan';

/**
 * The kind picks the conversion both ways: tabletSettingsPayload going out, settingTextOf coming
 * in. A new kind needs a branch in each.
 */
interface Mirrored {
  column: string;
  key: SettingKey;
  kind: 'number' | 'switch' | 'modes' | 'business';
  /** For a number that was never set. */
  missing?: number;
}

const toggle = (column: string, key: SettingKey): Mirrored => ({ column, key, kind: 'switch' });

/** Settings of the tablets that the server keeps as columns of its outlet. */
const TABLET_SETTINGS_MAP: readonly Mirrored[] = [
  {
    column: 'diskon_batas_persen',
    key: 'discount_approval_threshold_pct',
    kind: 'number',
    missing: 10,
  },
  {
    column: 'diskon_batas_rupiah',
    key: 'discount_approval_threshold_amount',
    kind: 'number',
    missing: 50_000,
  },
  { column: 'belanja_kasir_batas_rupiah', key: 'belanja_kasir_batas', kind: 'number', missing: 1_000_000 },
  toggle('wajib_shift', 'shift_required'),
  { column: 'mode_order_aktif', key: 'mode_order_active', kind: 'modes' },
  { column: 'jenis_usaha_tablet', key: 'business_type', kind: 'business' },
  toggle('fitur_dapur', 'feature_kitchen_enabled'),
  toggle('fitur_resep', 'feature_recipe_enabled'),
  toggle('fitur_meja', 'feature_table_enabled'),
  toggle('fitur_modifier', 'feature_modifier_enabled'),
  toggle('fitur_varian', 'feature_variant_enabled'),
  toggle('fitur_bahan', 'feature_material_inventory_enabled'),
  toggle('fitur_price_level', 'feature_price_level_enabled'),
  toggle('fitur_reservasi', 'feature_reservation_enabled'),
  toggle('fitur_promo', 'feature_promo_enabled'),
];
/**
 * Kept out of TABLET_SETTINGS_MAP so that the payload never has it, while the two readers of the
 * server's outlet add it themselves.
 */
const FROM_SERVER_ONLY = toggle('qr_boleh_pesan', 'qr_boleh_pesan');
/**
 * Holds the id of the device that has sent, not a yes or no: under another device id the rules are
 * sent again.
 */
const SENT_FOR = 'aturan_awal_terkirim';

/** The tablet's own rules are the server's first ones, once for each device; from then on the server has them. */
export async function pushTabletSettings(): Promise<void> {
  const { device_id: device, [SENT_FOR]: sentFor } = await readSettings(['device_id', SENT_FOR], query);
  if (!device || sentFor === device) return;
  const rows = await query<{ key: string; value: string }>('SELECT key, value FROM app_settings');
  const answer = await askServer({
    method: 'PUT',
    path: '/api/v1/mobile/sync/setelan-tablet',
    body: { kolom: tabletSettingsPayload(Object.fromEntries(rows.map(({ key, value }) => [key, value]))) },
    limitMs: 15_000,
    lane: 'setelan-tablet',
  });
  // A 403 with this message ends it as well, or the tablet would ask again at each call. After
  // other failures the mark stays unset, and the next call sends everything anew.
  const isDone =
    answer.kind === 'done' ||
    (answer.kind === 'refused' && answer.status === 403 && answer.reply.message === 'bukan_kasir');
  if (isDone) await runBatch([settingUpsertStatement(SENT_FOR, device)]);
}

/**
 * A column without a usable value is left out, not sent as null.
 */
export function tabletSettingsPayload(
  settings: Readonly<Record<string, string | undefined>>,
): Record<string, unknown> {
  const columns = TABLET_SETTINGS_MAP.map(({ column, key, kind, missing }) => {
    const text = settings[key] ?? '';
    if (kind === 'number') {
      // The empty text is caught first, since Number('') is 0: an unset diskon_batas_persen goes
      // out as 10. 'abc' and '-5' fail the next check and are dropped.
      const value = text.trim() === '' ? missing : Number(text);
      return [column, Number.isFinite(value) && value! >= 0 ? value : undefined];
    }
    if (kind === 'modes') {
      const modes = orderModesOf(text);
      return [column, modes.length > 0 ? modes : undefined];
    }
    if (kind === 'business') return [column, isBusinessType(text) ? text : undefined];
    // Counts as on unless it was switched off, so an unset value is sent as true. The other
    // switches send nothing while unset.
    if (key === 'shift_required') return [column, text !== '0'];
    return [column, { 1: true, 0: false }[text]];
  });
  // Only undefined is dropped: false and 0 are real answers and have to go out.
  return Object.fromEntries(columns.filter(([, value]) => value !== undefined)) as Record<string, unknown>;
}

/**
 * What comes with the outlet but must not be written to its table: the mirrored columns and two
 * more.
 */
const NO_COLUMNS: readonly string[] = [
  ...[...TABLET_SETTINGS_MAP, FROM_SERVER_ONLY].map(({ column }) => column),
  'kosong_ke',
  'dipulihkan',
];

/** The outlet as a row of its table: the server says more with it. */
export function outletRowOf(outlet: PulledRow): PulledRow {
  return Object.fromEntries(Object.entries(outlet).filter(([column]) => !NO_COLUMNS.includes(column)));
}

/** What the server's outlet says about the tablets, as settings. Only what differs is written. */
export function serverSettingsStatements(outlet: PulledRow): BatchStatement[] {
  return [...TABLET_SETTINGS_MAP, FROM_SERVER_ONLY].flatMap(({ column, key, kind }) => {
    const text = settingTextOf(kind, outlet[column]);
    // Null means that the server says nothing usable, so the stored setting stays as it is.
    if (text === null) return [];
    return [
      {
        statement: `INSERT INTO app_settings (key, value, updated_at) VALUES (?, ?, ?)
          ON CONFLICT (key) DO UPDATE SET value = excluded.value, updated_at = excluded.updated_at
            WHERE app_settings.value <> excluded.value`,
        values: [key, text, nowIso()],
      },
    ];
  });
}

/** Whether the server's copy is this device's own by now: before that, it would wipe what was never sent. */
export async function areSettingsSent(): Promise<boolean> {
  const { device_id: device, [SENT_FOR]: sentFor } = await readSettings(['device_id', SENT_FOR], query);
  // A missing device id counts as not sent, even if the mark is missing too and the two would be
  // equal.
  return Boolean(device) && sentFor === device;
}

function settingTextOf(kind: Mirrored['kind'], value: unknown): string | null {
  // 0 and false pass this line: they are values, not gaps.
  if (value === undefined || value === null || value === '') return null;
  const text = String(sqlValueOf(value));
  // Going through Number gives each amount one spelling: '50000.00' becomes '50000' and doesn't
  // count as a difference from what is stored.
  if (kind === 'number')
    return Number.isFinite(Number(text)) && Number(text) >= 0 ? String(Number(text)) : null;
  // Either spelling ends as '1' or '0'; any other text gives null.
  if (kind === 'switch') return { 1: '1', 0: '0', true: '1', false: '0' }[text] ?? null;
  if (kind === 'business') return isBusinessType(text) ? text : null;
  const modes = orderModesOf(text);
  return modes.length > 0 ? JSON.stringify(modes) : null;
}

/** Always in the same order, whatever the text has. */
function orderModesOf(text: string): string[] {
  // The parsed text only selects, and ORDER_MODES gives the order. A mode it doesn't list falls
  // out, and one named twice isn't repeated.
  const named = parseOrderModes(text, []);
  return ORDER_MODES.map(({ mode }) => mode).filter((mode) => named.includes(mode));
}

function isBusinessType(text: string): boolean {
  return (BUSINESS_TYPE_CODES as readonly string[]).includes(text);
}
