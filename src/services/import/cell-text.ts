/** Spreadsheets and web pages bring blanks of many kinds; these rules treat them all alike. */

export function trimUnicodeSpace(text: string): string {
  return text.replace(/^\p{White_Space}+|\p{White_Space}+$/gu, '');
}

export function collapseUnicodeSpace(text = ''): string {
  return text
    .split(/\p{White_Space}+/u)
    .filter(Boolean)
    .join(' ');
}

/** Two names with the same key are the same name. */
export function normalizeNameKey(name: string): string {
  return collapseUnicodeSpace(name).toLowerCase();
}

export function cleanCellText(text: string): string {
  return trimUnicodeSpace(text.replaceAll('\u00A0', ' ').replaceAll('\uFEFF', ''));
}

/** "Harga_Jual (Rp) *" and "harga jual" are the same title. */
export function normalizeHeaderText(text: string): string {
  let depth = 0;
  let kept = '';
  for (const character of trimUnicodeSpace(text.replaceAll('\u00A0', ' ')).toLowerCase()) {
    if (character === '(' || character === '[') depth += 1;
    else if (character === ')' || character === ']') depth = Math.max(0, depth - 1);
    else if (depth === 0) kept += '*:/_-.'.includes(character) ? ' ' : character;
  }
  return collapseUnicodeSpace(kept);
}
