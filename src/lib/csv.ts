type Cell = string | number | null | undefined;

/** One table as CSV text. Without a list, the first row names the columns. */
export function toCsv(
  rows: readonly Readonly<Record<string, unknown>>[],
  columns?: readonly string[],
): string {
  const names = columns ?? Object.keys(rows[0] ?? {});
  if (names.length === 0) return '';
  const lines = rows.map((row) => names.map((name) => csvField(row[name] as Cell)).join(','));
  return [names.join(','), ...lines].map((line) => `${line}\n`).join('');
}

function csvField(value: Cell): string {
  const text = String(value ?? '');
  return /[",\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text;
}
