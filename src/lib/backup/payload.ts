import { isDeviceLocalSetting } from './device-local-settings';

/**
 * The text that a backup holds: `{"version":…,"createdAt":…,"outletId":…,"usaha":…,"tables":{"orders":[…],…}}`.
 * A long history is hundreds of MB, so that rows are written and read in pieces and never all at once.
 */
export interface PayloadHead {
  version: unknown;
  createdAt: unknown;
  outletId: unknown;
  usaha: unknown;
}

export type PayloadRow = Record<string, unknown>;
type Bytes = Uint8Array<ArrayBuffer>;

export const PESAN_JSON_RUSAK = 'File backup tidak valid — JSON rusak.';
/** Of rows that are read at once. */
const ROWS_BYTES = 256 * 1024;
/** So many brackets are open within a table: the text's own, that of all tables and the table's. */
const IN_TABLE = 3;

/** What it gives is only good until the next is asked for. */
export function* writePayload(
  head: PayloadHead,
  /** Each row as the bytes of its JSON. */
  tables: Iterable<readonly [name: string, rows: Iterable<Uint8Array>]>,
): Generator<Uint8Array> {
  const bytesOf = (text: string) => new TextEncoder().encode(text);
  const comma = bytesOf(',');
  yield bytesOf(`${JSON.stringify(head).slice(0, -1)},"tables":{`);
  let betweenTables = '';
  for (const [name, rows] of tables) {
    yield bytesOf(`${betweenTables}${JSON.stringify(name)}:[`);
    betweenTables = ',';
    let isFirst = true;
    for (const row of rows) {
      if (!isFirst) yield comma;
      isFirst = false;
      yield row;
    }
    yield bytesOf(']');
  }
  yield bytesOf('}}');
}

/** Where the rows of a table begin and end. */
export interface Span {
  from: number;
  to: number;
}

export interface Payload extends Partial<PayloadHead> {
  size: number;
  /** null where the text has none. */
  tables: Map<string, Span> | null;
}

/** Finds its way through the text without keeping the rows. Fails for what is no JSON object. */
export async function readPayload(pieces: AsyncIterable<Bytes> | Iterable<Bytes>): Promise<Payload> {
  const nextSign = signsOf();
  const decoder = new TextDecoder();
  /** The text, in which the place of the rows stands instead of them. */
  let outline = '';
  let [size, depth, from] = [0, 0, 0];
  for await (const piece of pieces) {
    let kept = 0;
    for (let at = nextSign(piece, 0); at < piece.length; at = nextSign(piece, at + 1)) {
      const change = changeOfDepth(piece[at]!);
      if (change === 1 && depth === IN_TABLE - 1) {
        outline += decoder.decode(piece.subarray(kept, at + 1), { stream: true });
        from = size + at + 1;
      } else if (change === -1 && depth === IN_TABLE) {
        if (piece[at] === CLOSE_LIST) outline += `${from},${size + at}`;
        kept = at;
      }
      depth += change;
    }
    if (depth < IN_TABLE) outline += decoder.decode(piece.subarray(kept), { stream: true });
    size += piece.length;
  }
  const found = parse(outline);
  if (!isObject(found)) throw new Error(PESAN_JSON_RUSAK);
  const { tables, ...head } = found;
  return { ...head, size, tables: isObject(tables) ? new Map(placesIn(tables)) : null };
}

/** The next rows of a table from this place on, and where to go on; null at its end. */
export async function readRows(
  read: (from: number, to: number) => Promise<Bytes>,
  table: Span,
  from: number | null,
): Promise<{ rows: PayloadRow[]; next: number | null }> {
  const start = from ?? table.from;
  for (let size = ROWS_BYTES; ; size *= 2) {
    const isLast = start + size >= table.to;
    const bytes = await read(start, isLast ? table.to : start + size);
    const end = isLast ? bytes.length : endOfRows(bytes);
    // A single row may be longer than that.
    if (end === 0 && !isLast) continue;
    const rows = parse(`[${new TextDecoder().decode(bytes.subarray(0, end))}]`) as PayloadRow[];
    return { rows, next: isLast ? null : start + end + 1 };
  }
}

/** Rows on their way into their table. */
export interface RowsToFill {
  /** What the first of them names; none without rows. */
  columns: string[];
  /** What any of them has, in the order in which it stands in each. */
  filled: string[];
  /** A list of values for each row, as the bytes of a text. */
  values: Uint8Array;
}

/** The page only hands them on to the database. What belongs to the device alone stays behind. */
export function toFill(table: string, stored: readonly PayloadRow[]): RowsToFill {
  const rows =
    table === 'app_settings' ? stored.filter(({ key }) => !isDeviceLocalSetting(String(key))) : stored;
  const names = new Set<string>();
  for (const row of rows) for (const name in row) if (row[name] !== null) names.add(name);
  const filled = [...names];
  const values = JSON.stringify(rows.map((row) => filled.map((name) => row[name] ?? null)));
  return { columns: Object.keys(rows[0] ?? {}), filled, values: new TextEncoder().encode(values) };
}

const [QUOTE, BACKSLASH, COMMA] = [34, 92, 44];
const [OPEN_OBJECT, CLOSE_OBJECT, OPEN_LIST, CLOSE_LIST] = [123, 125, 91, 93];

/** The way through a text, in pieces of any size: to the next bracket or comma that isn't quoted, or to the piece's end. */
function signsOf(): (piece: Bytes, from: number) => number {
  let [isQuoted, isEscaped] = [false, false];
  return (piece, from) => {
    for (let at = from; at < piece.length; at += 1) {
      const byte = piece[at]!;
      if (isEscaped) isEscaped = false;
      else if (byte === BACKSLASH) isEscaped = true;
      else if (byte === QUOTE) isQuoted = !isQuoted;
      else if (!isQuoted && (byte === COMMA || changeOfDepth(byte) !== 0)) return at;
    }
    return piece.length;
  };
}

function changeOfDepth(byte: number): -1 | 0 | 1 {
  if (byte === OPEN_OBJECT || byte === OPEN_LIST) return 1;
  return byte === CLOSE_OBJECT || byte === CLOSE_LIST ? -1 : 0;
}

/** Up to the last comma between two rows; 0 where there is none. */
function endOfRows(bytes: Bytes): number {
  const nextSign = signsOf();
  let [depth, end] = [0, 0];
  for (let at = nextSign(bytes, 0); at < bytes.length; at = nextSign(bytes, at + 1)) {
    depth += changeOfDepth(bytes[at]!);
    if (depth === 0 && bytes[at] === COMMA) end = at;
  }
  return end;
}

function* placesIn(tables: Record<string, unknown>): Generator<[string, Span]> {
  for (const [name, place] of Object.entries(tables)) {
    if (Array.isArray(place)) yield [name, { from: Number(place[0]), to: Number(place[1]) }];
  }
}

function isObject(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    throw new Error(PESAN_JSON_RUSAK);
  }
}
