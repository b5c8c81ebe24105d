import type { PaperDocument, StyledLine, PaperPicture } from './paper';

/** A plain letter in dots; a printer has eight to the millimetre. */
const LETTER = { width: 12, height: 24 };
const LINE_HEIGHT = 30;
/** What the paper is wider than what can be printed. */
const EDGE = 36;

/** A document as it lies on the counter, 58 or 80 mm wide, to be looked at in a browser. */
export function drawPaper({ parts, isCut }: PaperDocument, columns: 32 | 48): string {
  const width = columns * LETTER.width;
  let y = EDGE;
  let ink = '';
  for (const part of parts) {
    const [drawn, height] = part.kind === 'line' ? drawLine(part, width, y) : drawPicture(part, width, y);
    ink += drawn;
    y += height;
  }
  const [full, height] = [width + 2 * EDGE, y + EDGE];
  const end = isCut
    ? ''
    : `<path d="M0 ${height}h${full}" stroke="#999" stroke-width="4" stroke-dasharray="8"/>`;
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${full}" height="${height}" viewBox="0 0 ${full} ${height}"
    font-family="DejaVu Sans Mono, monospace" font-size="20"><rect width="100%" height="100%" fill="#fff"/>
    <g transform="translate(${EDGE} 0)" fill="#111">${ink}</g>${end}</svg>`;
}

/** What doesn't fit goes on below, cut where the paper ends. */
function drawLine({ text, centred, bold, wide, tall }: StyledLine, width: number, top: number) {
  const step = LETTER.width * wide;
  const room = Math.floor(width / step);
  const rows = text.match(new RegExp(`.{1,${room}}`, 'g')) ?? [''];
  const height = LINE_HEIGHT + LETTER.height * (tall - 1);
  const drawn = rows.map((row, index) => {
    const left = centred ? Math.floor((width - row.length * step) / 2) : 0;
    const place = `translate(${left} ${top + index * height}) scale(${wide} ${tall})`;
    const letters = Array.from(row, (letter, at) =>
      letter === ' ' ? '' : `<text x="${at * LETTER.width}" y="20">${escaped(letter)}</text>`,
    );
    return `<g transform="${place}" font-weight="${bold ? 700 : 400}">${letters.join('')}</g>`;
  });
  return [drawn.join(''), rows.length * height] as const;
}

function drawPicture(picture: PaperPicture, width: number, top: number) {
  const left = picture.centred ? Math.floor((width - picture.width) / 2) : 0;
  let path = '';
  for (let y = 0; y < picture.height; y += 1) {
    for (let x = 0; x < picture.width; x += 1) {
      const start = x;
      while (x < picture.width && picture.isBlack(x, y)) x += 1;
      if (x > start) path += `M${left + start} ${top + y}h${x - start}v1h${start - x}z`;
    }
  }
  return [`<path d="${path}"/>`, picture.height] as const;
}

export function escaped(letter: string): string {
  return `&#${letter.charCodeAt(0)};`;
}
