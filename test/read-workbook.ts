import { inflateRawSync } from 'node:zlib';

export type WorkbookCell = string | number;

/** Reads a workbook without the library that has written it: each sheet's rows, numbers only where the file says so. */
export async function readWorkbook(file: Blob): Promise<Record<string, WorkbookCell[][]>> {
  const parts = unzip(Buffer.from(await file.arrayBuffer()));
  const shared = elements(parts.get('xl/sharedStrings.xml') ?? '', 'si').map(({ content }) =>
    textOf(content),
  );
  const targets = new Map(
    elements(parts.get('xl/_rels/workbook.xml.rels')!, 'Relationship').map(({ attributes }) => [
      attributes.Id,
      attributes.Target!,
    ]),
  );
  const sheets = elements(parts.get('xl/workbook.xml')!, 'sheet').map(({ attributes }) => {
    const xml = parts.get(`xl/${targets.get(attributes['r:id'])!.replace(/^\/?xl\//, '')}`)!;
    const rows = elements(xml, 'row').map((row) =>
      elements(row.content, 'c').map((cell) => cellOf(cell, shared)),
    );
    return [decode(attributes.name!), rows] as const;
  });
  return Object.fromEntries(sheets);
}

interface Element {
  attributes: Record<string, string>;
  content: string;
}

function cellOf({ attributes, content }: Element, shared: readonly string[]): WorkbookCell {
  const value = elements(content, 'v')[0]?.content ?? '';
  if (attributes.t === 's') return shared[Number(value)]!;
  if (attributes.t === 'inlineStr') return textOf(content);
  return attributes.t === 'str' ? decode(value) : Number(value);
}

function elements(xml: string, name: string): Element[] {
  const pattern = new RegExp(`<${name}(\\s[^>]*?)?(?:/>|>([\\s\\S]*?)</${name}>)`, 'g');
  return [...xml.matchAll(pattern)].map(([, attributes = '', content = '']) => ({
    attributes: Object.fromEntries(
      [...attributes.matchAll(/([\w:]+)="([^"]*)"/g)].map(([, key, value]) => [key!, value!]),
    ),
    content,
  }));
}

function textOf(xml: string): string {
  return elements(xml, 't')
    .map(({ content }) => decode(content))
    .join('');
}

function decode(text: string): string {
  const named: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'" };
  return text.replace(/&(?:#x([\da-f]+)|#(\d+)|(\w+));/gi, (_, hex: string, decimal: string, name: string) =>
    name ? (named[name] ?? '') : String.fromCodePoint(hex ? Number.parseInt(hex, 16) : Number(decimal)),
  );
}

/** By the list at the end of the archive. */
function unzip(bytes: Buffer): Map<string, string> {
  const end = bytes.lastIndexOf(Buffer.from('504b0506', 'hex'));
  const files = new Map<string, string>();
  let at = bytes.readUInt32LE(end + 16);
  for (let count = bytes.readUInt16LE(end + 10); count > 0; count -= 1) {
    const [method, size, nameLength, extra, comment] = [
      bytes.readUInt16LE(at + 10),
      bytes.readUInt32LE(at + 20),
      bytes.readUInt16LE(at + 28),
      bytes.readUInt16LE(at + 30),
      bytes.readUInt16LE(at + 32),
    ] as const;
    const name = bytes.toString('utf8', at + 46, at + 46 + nameLength);
    const local = bytes.readUInt32LE(at + 42);
    const start = local + 30 + bytes.readUInt16LE(local + 26) + bytes.readUInt16LE(local + 28);
    const packed = bytes.subarray(start, start + size);
    files.set(name, (method === 8 ? inflateRawSync(packed) : packed).toString());
    at += 46 + nameLength + extra + comment;
  }
  return files;
}
