/*
 * Fills a database that has no outlet with a sample business, and separately renews the PIN hashes
 * of built-in accounts in a database that has not had this done. The seeding first collects
 * statements from small builders, which share one outlet id and one timestamp, and then writes
 * them in a single batch. The two paths meet in one settings key: the seeding sets it along with
 * the fresh accounts, so a later renewal returns at once.
 */
import { buildSettings } from '@/config/build-settings';
import { hashSecret } from '@/lib/people/secret';
import { nowIso } from '@/lib/time';
import { newId } from '@/lib/uuid';
import { getFirst, runBatch, type BatchStatement } from './database';
import type { Tables } from './rows';
import { sampleMenu } from './sample-menu';
import { readSetting, settingUpsertStatement } from './settings';
import { insertQuietly, updateQuietly } from './statements';

/**
 * Only the presence of this key counts, not its value. Under another name the renewal would run
 * once more on databases already in use and overwrite PINs that users have changed since.
 */
const PIN_MARKER = 'pin_migration_v6';
const OUTLET_NAME = 'Sorvena Cafe Pusat';

/** What heads the receipts until the outlet is given a name. */
export const SAMPLE_RECEIPT_NAME = 'Sorvena Café';

const BASE_RIGHTS = [
  'can_discount_item',
  'can_discount_order',
  'can_discount_bypass_approval',
  'can_change_price',
  'can_cancel_order',
  'can_void_order',
  'can_refund',
  'can_reprint',
  'can_close_shift',
  'can_view_sales_report',
  'can_view_profit_report',
  'can_export_csv',
  'can_add_edit_menu',
  'can_delete_menu',
  'can_access_outlet_settings',
  'can_manage_staff',
  'can_input_stock_mutation',
  'can_input_purchase',
  'can_delete_local_data',
] as const;
/**
 * Gives each listed right the value 1. A right added to the list therefore goes to the owner and
 * also to the manager, unless it is set to 0 for the manager below.
 */
const ALL_RIGHTS = Object.fromEntries(BASE_RIGHTS.map((right) => [right, 1]));

/**
 * The zeros for the manager must follow the spread, or the ones from it would win. The cashier's
 * entry names just two columns and takes no position on the others.
 */
const RIGHTS: Record<'owner' | 'cashier' | 'manager', Partial<Tables['user_permissions']>> = {
  owner: ALL_RIGHTS,
  manager: { ...ALL_RIGHTS, can_manage_staff: 0, can_delete_local_data: 0 },
  cashier: { can_view_sales_report: 0, can_input_stock_mutation: 0 },
};

/** Before the names of guests who never booked. */
export const SAMPLE_GUEST = 'Contoh: ';

/** The rooms of a new business, in their order, with the number and the seats of each table. */
export const SAMPLE_FLOOR: readonly [room: string, tables: readonly [string, number][]][] = [
  [
    'Indoor',
    [
      ['T1', 4],
      ['T2', 4],
      ['T3', 6],
    ],
  ],
  [
    'Outdoor',
    [
      ['O1', 4],
      ['O2', 2],
    ],
  ],
];

/**
 * The run in progress, if there is one; it is shared by callers that arrive while it lasts.
 */
let seeding: Promise<void> | undefined;

/** A tablet without an outlet gets a complete sample business, so that it can sell at once. */
export function ensureSampleData(): Promise<void> {
  // Cleared on failure as well as on success, so a failed seeding rejects for those waiting on it
  // but can be tried again by the next call. After a success the next call simply finds the
  // outlet.
  seeding ??= seedWhenEmpty().finally(() => {
    seeding = undefined;
  });
  return seeding;
}

/** All in one transaction: half a business would count as a whole one, and nobody could sign in. */
export async function seedSampleData(): Promise<void> {
  const now = nowIso();
  const outletId = newId();
  // Hashing is finished before the batch begins, so if it fails nothing has been written. This
  // function does not check for an existing outlet itself; that is left to the caller.
  const accounts = await accountStatements(now);
  await runBatch([
    outletStatement(outletId, now),
    ...settingStatements(outletId),
    ...accounts,
    ...sampleMenu(),
    ...floorStatements(outletId),
    ...reservationStatements(outletId, now),
  ]);
}

/** Once per database: the built-in accounts of older versions get the PINs of this one. */
export async function rehashSamplePins(): Promise<void> {
  if ((await readSetting(PIN_MARKER)) !== null) return;
  const updates: BatchStatement[] = [];
  // Accounts are matched by email, and one that is no longer there is skipped. The marker is set
  // even if none is found.
  for (const { email, pin } of buildSettings.builtInAccounts) {
    const user = await getFirst<{ id: string }>('SELECT id FROM users WHERE email = ?', [email]);
    if (user)
      updates.push(
        updateQuietly('users', user.id, { pin_hash: await hashSecret(pin), updated_at: nowIso() }),
      );
  }
  // The marker goes in the same batch as the new hashes. If it were written earlier, a failure in
  // between would leave the old hashes in place for good.
  await runBatch([...updates, settingUpsertStatement(PIN_MARKER, '1')]);
}

/**
 * A single outlet row of any kind is enough to prevent seeding; accounts and menu are not looked
 * at.
 */
async function seedWhenEmpty(): Promise<void> {
  const outlet = await getFirst('SELECT 1 FROM outlets LIMIT 1');
  if (!outlet) await seedSampleData();
}

function outletStatement(id: string, now: string): BatchStatement {
  return insertQuietly('outlets', {
    id,
    name: OUTLET_NAME,
    address: 'Jl. Sudirman No. 1, Jakarta',
    phone: '021 555 0100',
    tax_type: 'pb1',
    tax_rate: 10,
    service_charge_rate: 5,
    price_mode: 'exclude',
    rounding_mode: 'nearest',
    rounding_to: 100,
    payment_cash: 1,
    payment_qris: 1,
    payment_edc: 0,
    payment_transfer: 1,
    receipt_business_name: SAMPLE_RECEIPT_NAME,
    receipt_title: 'NOTA PEMBAYARAN',
    receipt_footer: 'Terima kasih atas kunjungan Anda',
    receipt_show_service: 1,
    receipt_show_tax: 1,
    receipt_show_rounding: 1,
    receipt_show_cashier: 1,
    receipt_show_table: 1,
    receipt_show_order_number: 1,
    created_at: now,
    updated_at: now,
    is_dirty: 0,
  });
}

/**
 * Values are stored as text, numbers and switches included. The outlet's id and name are repeated
 * here and must agree with the row written by the outlet statement.
 */
function settingStatements(outletId: string): BatchStatement[] {
  const settings = {
    mode: 'offline',
    device_name: 'Tablet Kasir 1',
    device_code: 'T1',
    outlet_id: outletId,
    outlet_name: OUTLET_NAME,
    shift_required: '1',
    cancel_require_approval: '0',
    auto_lock_minutes: '10',
    discount_approval_threshold_pct: '10',
    discount_approval_threshold_amount: '50000',
    mode_order_active: 'dine_in,takeaway,canvasser,delivery',
    mode_order_default: 'dine_in',
    // The accounts below already have the PINs that the re-hash would give them.
    [PIN_MARKER]: '1',
  };
  return Object.entries(settings).map(([key, value]) => settingUpsertStatement(key, value));
}

async function accountStatements(now: string): Promise<BatchStatement[]> {
  // The accounts are hashed side by side, yet the results keep the order of the configuration.
  // After flattening, each user row still comes directly before the rights row that carries its
  // id.
  const perAccount = await Promise.all(
    buildSettings.builtInAccounts.map(async ({ role, name, email, password, pin }) => {
      const id = newId();
      const [passwordHash, pinHash] = await Promise.all([hashSecret(password), hashSecret(pin)]);
      return [
        insertQuietly('users', {
          id,
          name,
          email,
          password_hash: passwordHash,
          pin_hash: pinHash,
          role,
          is_active: 1,
          created_at: now,
          updated_at: now,
          is_dirty: 0,
        }),
        insertQuietly('user_permissions', { user_id: id, ...RIGHTS[role] }),
      ];
    }),
  );
  return perAccount.flat();
}

function floorStatements(outletId: string): BatchStatement[] {
  // The position in the list becomes the sort order: Indoor gets 0 and Outdoor 1. Each room is
  // written ahead of the tables that point to it.
  return SAMPLE_FLOOR.flatMap(([name, tables], order) => {
    const roomId = newId();
    return [
      insertQuietly('dining_rooms', {
        id: roomId,
        outlet_id: outletId,
        name,
        sort_order: order,
        is_active: 1,
      }),
      ...tables.map(([number, capacity]) =>
        insertQuietly('dining_tables', {
          id: newId(),
          room_id: roomId,
          table_number: number,
          capacity,
          status: 'available',
          is_active: 1,
        }),
      ),
    ];
  });
}

function reservationStatements(outletId: string, now: string): BatchStatement[] {
  const today = now.slice(0, 10);
  // Adds 24 hours to the instant instead of counting up the day in the text, so the last day of a
  // month is followed by the first of the next.
  const tomorrow = new Date(Date.parse(now) + 86_400_000).toISOString().slice(0, 10);
  const sample: Partial<Tables['dining_reservations']>[] = [
    {
      customer_name: `${SAMPLE_GUEST}Ratna`,
      customer_phone: '08120000001',
      party_size: 4,
      reservation_date: today,
      arrival_time: '18:00',
      grace_period_minutes: 15,
      notes: 'Peringatan ulang tahun',
    },
    {
      customer_name: `${SAMPLE_GUEST}Bayu`,
      customer_phone: '08120000002',
      party_size: 2,
      reservation_date: today,
      arrival_time: '19:30',
      grace_period_minutes: 15,
    },
    {
      customer_name: `${SAMPLE_GUEST}Keluarga Wijaya`,
      customer_phone: '08120000003',
      party_size: 6,
      reservation_date: tomorrow,
      arrival_time: '12:00',
      grace_period_minutes: 20,
      notes: 'Mohon siapkan kursi tinggi untuk anak',
    },
  ];
  // The sample's own fields are spread last and would override the common ones, so a single
  // reservation can be given, say, another status.
  return sample.map((reservation) =>
    insertQuietly('dining_reservations', {
      id: newId(),
      outlet_id: outletId,
      status: 'confirmed',
      deposit_amount: 0,
      created_at: now,
      updated_at: now,
      ...reservation,
    }),
  );
}
