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

/** Where one value of the text begins and ends. */
interface Span {
  from: number;
  to: number;
}

export interface Payload extends Partial<PayloadHead> {
  /** null where the text has none. */
  tables: Map<string, Span> | null;
}

/** Finds its way through the text without reading the rows. Fails for what is no JSON object. */
export function readPayload(bytes: Bytes): Payload {
  const members = new Map(membersOf(bytes, { from: 0, to: bytes.length }));
  const valueOf = (name: string) => {
    const span = members.get(name);
    return span && parse(bytes, span);
  };
  const tables = members.get('tables');
  const isObject = tables && bytes[skipSpace(bytes, tables.from)] === OPEN_OBJECT;
  return {
    version: valueOf('version'),
    createdAt: valueOf('createdAt'),
    outletId: valueOf('outletId'),
    usaha: valueOf('usaha'),
    tables: isObject ? new Map(listsOf(bytes, tables)) : null,
  };
}

/** The next rows of a table from this place on, and where to go on; null at its end. */
export function readRows(
  bytes: Bytes,
  table: Span,
  from: number | null,
  count: number,
): { rows: PayloadRow[]; next: number | null } {
  let at = skipSpace(bytes, from ?? skipSpace(bytes, table.from) + 1);
  const start = at;
  let end = at;
  for (let read = 0; read < count && bytes[at] !== CLOSE_LIST; read += 1) {
    end = skipValue(bytes, at);
    // A file made to harm would otherwise be read here for ever.
    if (end === at) throw new Error(PESAN_JSON_RUSAK);
    at = skipSpace(bytes, end);
    if (bytes[at] === COMMA) at = skipSpace(bytes, at + 1);
  }
  const rows = parse(bytes, { from: start, to: end }, '[', ']') as PayloadRow[];
  return { rows, next: bytes[at] === CLOSE_LIST ? null : at };
}

const [QUOTE, BACKSLASH, COMMA, COLON] = [34, 92, 44, 58];
const [OPEN_OBJECT, CLOSE_OBJECT, OPEN_LIST, CLOSE_LIST] = [123, 125, 91, 93];

function* listsOf(bytes: Bytes, span: Span): Generator<[string, Span]> {
  for (const [name, value] of membersOf(bytes, span)) {
    if (bytes[value.from] === OPEN_LIST) yield [name, value];
  }
}

function* membersOf(bytes: Bytes, span: Span): Generator<[string, Span]> {
  let at = skipSpace(bytes, span.from);
  if (bytes[at] !== OPEN_OBJECT) throw new Error(PESAN_JSON_RUSAK);
  at = skipSpace(bytes, at + 1);
  while (bytes[at] !== CLOSE_OBJECT) {
    const name = { from: at, to: skipValue(bytes, at) };
    at = skipSpace(bytes, name.to);
    if (bytes[at] !== COLON) throw new Error(PESAN_JSON_RUSAK);
    const from = skipSpace(bytes, at + 1);
    const to = skipValue(bytes, from);
    yield [String(parse(bytes, name)), { from, to }];
    at = skipSpace(bytes, to);
    if (bytes[at] === COMMA) at = skipSpace(bytes, at + 1);
    else if (bytes[at] !== CLOSE_OBJECT) throw new Error(PESAN_JSON_RUSAK);
  }
}

function skipSpace(bytes: Bytes, from: number): number {
  let at = from;
  while (bytes[at]! <= 32) at += 1;
  return at;
}

/** Only brackets and quotes count: what stands between them is read when somebody wants it. */
function skipValue(bytes: Bytes, from: number): number {
  let depth = 0;
  for (let at = from; at < bytes.length; at += 1) {
    const byte = bytes[at]!;
    if (byte === QUOTE) {
      at += 1;
      while (at < bytes.length && bytes[at] !== QUOTE) at += bytes[at] === BACKSLASH ? 2 : 1;
      if (depth === 0) return at + 1;
    } else if (byte === OPEN_OBJECT || byte === OPEN_LIST) {
      depth += 1;
    } else if (byte === CLOSE_OBJECT || byte === CLOSE_LIST) {
      if (depth === 0) return at;
      depth -= 1;
      if (depth === 0) return at + 1;
    } else if (depth === 0 && (byte === COMMA || byte === COLON || byte <= 32)) {
      return at;
    }
  }
  throw new Error(PESAN_JSON_RUSAK);
}

function parse(bytes: Bytes, { from, to }: Span, before = '', after = ''): unknown {
  try {
    return JSON.parse(before + new TextDecoder().decode(bytes.subarray(from, to)) + after);
  } catch {
    throw new Error(PESAN_JSON_RUSAK);
  }
}
