export type Row = Record<string, unknown>;

/** Which tablet has sent a row, and which state of its own data that was. */
export interface Sender {
  device: string;
  epoch: string;
  /** Those of the data which restored backups have replaced. */
  replaced?: ReadonlySet<string>;
  version: number;
}

export interface StoredRow {
  data: Row;
  /** By the server's clock. Pulls ask for what has changed since. */
  changedAt: string;
  arrivedAt: string;
  /** None: it arose here, by a guest, the dashboard or the server itself. */
  sender: Sender | null;
}

/** What a tablet keeps for itself beside a row. It neither makes two rows different nor is stored. */
const TABLETS_OWN = [
  'is_dirty',
  'synced_at',
  'versi_lokal',
  'push_gagal',
  'push_alasan',
  'pernah_dikirim',
  'kolom_tertunda',
  'kolom_dasar',
];

/** Rows that are looked for by another column than their key, among 100,000. */
const FOUND_BY: Readonly<Record<string, string>> = {
  orders: 'local_order_number',
  order_items: 'order_id',
  order_discounts: 'order_id',
  order_item_modifiers: 'order_item_id',
  order_item_components: 'order_item_id',
  refunds: 'order_id',
  refund_items: 'order_item_id',
};

export const LINE_CHILDREN = ['order_item_modifiers', 'order_item_components'] as const;
export const ORDER_CHILDREN: readonly string[] = ['order_items', 'order_discounts', ...LINE_CHILDREN];

/** Every row that the server holds, by table and id. */
export class Records {
  readonly #tables = new Map<string, Map<string, StoredRow>>();
  readonly #found = new Map<string, Map<string, StoredRow>>();
  readonly #contents = new Map<unknown, string>();
  readonly #clock: () => number;
  #last = 0;
  /** How many there were, of any row. */
  changes = 0;

  constructor(
    clock = Date.now,
    readonly newId = (): string => crypto.randomUUID(),
  ) {
    this.#clock = clock;
  }

  /** Never the same twice, so that any two changes can be told apart. */
  now(): string {
    this.#last = Math.max(this.#clock(), this.#last + 1);
    return new Date(this.#last).toISOString();
  }

  table(name: string): ReadonlyMap<string, StoredRow> {
    return entry(this.#tables, name);
  }

  rows(name: string): Row[] {
    return [...this.table(name).values()].map(({ data }) => data);
  }

  find(table: string, id: unknown): StoredRow | undefined {
    return this.table(table).get(String(id));
  }

  /** The rows that belong to something else: the lines of an order, the orders of a number. */
  under(table: string, value: unknown): StoredRow[] {
    return [...(this.#found.get(`${table}/${String(value)}`)?.values() ?? [])];
  }

  store(table: string, row: Row, sender: Sender | null = null): void {
    const key = keyOf(table, row);
    const arrivedAt = this.find(table, key)?.arrivedAt;
    this.remove(table, key);
    const changedAt = this.now();
    this.changes += 1;
    this.#noteContent(table, row, changedAt);
    const stored = { data: bare(row), changedAt, arrivedAt: arrivedAt ?? changedAt, sender };
    entry(this.#tables, table).set(key, stored);
    const column = FOUND_BY[table];
    if (column) entry(this.#found, `${table}/${String(row[column])}`).set(key, stored);
  }

  /** A row that comes as it stands here hasn't changed, whoever sends it. */
  storeChanged(table: string, row: Row, sender: Sender): void {
    const stored = this.find(table, keyOf(table, row));
    if (stored && isSameRow(stored.data, row)) stored.sender = sender;
    else this.store(table, row, sender);
  }

  change(table: string, id: unknown, columns: Row): void {
    const stored = this.find(table, id);
    if (stored) this.store(table, { ...stored.data, ...columns }, stored.sender);
  }

  remove(table: string, id: unknown): void {
    const stored = this.find(table, id);
    if (!stored) return;
    this.changes += 1;
    this.#noteContent(table, stored.data, this.now());
    entry(this.#tables, table).delete(String(id));
    const column = FOUND_BY[table];
    if (column) this.#found.get(`${table}/${String(stored.data[column])}`)?.delete(String(id));
  }

  /** When something that belongs to this order was last added, changed or removed. */
  contentChangedAt(orderId: unknown): string {
    return this.#contents.get(orderId) ?? '';
  }

  #noteContent(table: string, row: Row, now: string): void {
    if (!ORDER_CHILDREN.includes(table)) return;
    this.#contents.set(row.order_id ?? this.find('order_items', row.order_item_id)?.data.order_id, now);
  }
}

export function keyOf(table: string, row: Row): string {
  if (table === 'user_permissions') return String(row.user_id);
  return table === 'item_modifiers' ? `${String(row.item_id)}~${String(row.modifier_id)}` : String(row.id);
}

export function bare(row: Row): Row {
  return Object.fromEntries(Object.entries(row).filter(([column]) => !TABLETS_OWN.includes(column)));
}

/** The same but for what is missing on either side. */
export function isSameRow(one: Row, other: Row): boolean {
  const columns = new Set([...Object.keys(bare(one)), ...Object.keys(bare(other))]);
  return [...columns].every(
    (column) => JSON.stringify(one[column] ?? null) === JSON.stringify(other[column] ?? null),
  );
}

/** Sent before the copy that stands here: by its version, or because a backup has taken the sender's place since. */
export function isOvertaken(last: Sender | null, { device, epoch, version }: Sender): boolean {
  if (last?.device !== device) return false;
  return Boolean(last.replaced?.has(epoch)) || (last.epoch === epoch && last.version > version);
}

/** The very state that was last taken in from this tablet: whatever has changed here since, it doesn't know. */
export function isRepeated(last: Sender | null, { device, epoch, version }: Sender): boolean {
  // Without a change of its own, a row has none.
  return version > 0 && last?.device === device && last.epoch === epoch && last.version === version;
}

/** A restored backup holds this row as it was before the tablet's last change of it, which stands here. */
export function isFromBackup(last: Sender | null, { device, replaced, version }: Sender): boolean {
  return last?.device === device && Boolean(replaced?.has(last.epoch)) && last.version > version;
}

function entry<Value>(map: Map<string, Map<string, Value>>, key: string): Map<string, Value> {
  let found = map.get(key);
  if (!found) map.set(key, (found = new Map<string, Value>()));
  return found;
}
