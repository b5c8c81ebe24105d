/** What came out of a receipt printer, read back from the bytes that it was sent. */
export interface Paper {
  documents: PaperDocument[];
  /** How often a drawer on the printer was opened. */
  pulses: number;
}

export interface PaperDocument {
  parts: (StyledLine | PaperPicture)[];
  isCut: boolean;
  /** Whoever sent it never heard that it is out. */
  isUnanswered?: true;
}

export interface StyledLine {
  kind: 'line';
  text: string;
  centred: boolean;
  bold: boolean;
  /** Times the ordinary letter. */
  wide: number;
  tall: number;
}

export interface PaperPicture {
  kind: 'picture';
  centred: boolean;
  width: number;
  height: number;
  isBlack: (x: number, y: number) => boolean;
}

const GS = 0x1d;

/** Of a command, without the dots of a picture. */
const LONGEST_HEAD = 8;

/** Fails at bytes that a plain printer doesn't know: there a text would have become a command. */
export function readPaper(bytes: Uint8Array | readonly number[]): Paper {
  const data = Uint8Array.from(bytes);
  const paper: Paper = { documents: [], pulses: 0 };
  let document: PaperDocument = { parts: [], isCut: false };
  let style = plainStyle();
  let text = '';
  let at = 0;

  const feed = (lines: number) => {
    for (let line = 0; line < lines; line += 1) {
      document.parts.push({ kind: 'line', text, ...style });
      text = '';
    }
  };
  const finish = () => {
    if (text) feed(1);
    if (document.parts.length > 0) paper.documents.push(document);
    document = { parts: [], isCut: false };
  };
  const command = (name: string, length: number, act: (value: number) => void) => {
    if (String.fromCharCode(data[at]!, data[at + 1]!) !== name) return false;
    act(data[at + 2] ?? 0);
    at += length;
    return true;
  };

  while (at < data.length) {
    const byte = data[at]!;
    if (byte === 10) {
      feed(1);
      at += 1;
    } else if (byte >= 32 && byte < 127) {
      text += String.fromCharCode(byte);
      at += 1;
    } else if (!readCommand()) {
      // The data breaks off in the middle of a command.
      if (data.length - at < LONGEST_HEAD) break;
      throw new Error(`The printer doesn't know ${data.slice(at, at + 4).join(' ')} at byte ${at}.`);
    }
  }
  finish();
  return paper;

  function readCommand(): boolean {
    return (
      command('\x1b@', 2, () => {
        finish();
        style = plainStyle();
      }) ||
      command('\x1bd', 3, feed) ||
      command('\x1bE', 3, (on) => (style.bold = on === 1)) ||
      command('\x1ba', 3, (side) => (style.centred = side === 1)) ||
      command('\x1bp', 5, () => (paper.pulses += 0.5)) ||
      command('\x1d!', 3, (size) => Object.assign(style, { wide: (size >> 4) + 1, tall: (size & 15) + 1 })) ||
      command('\x1dV', 3, () => {
        document.isCut = true;
        finish();
      }) ||
      readPicture()
    );
  }

  function readPicture(): boolean {
    if (data[at] !== GS || data[at + 1] !== 0x76) return false;
    const widthBytes = data[at + 4]! + data[at + 5]! * 256;
    const height = data[at + 6]! + data[at + 7]! * 256;
    const raster = data.slice(at + 8, at + 8 + widthBytes * height);
    const isBlack = (x: number, y: number) =>
      ((raster[y * widthBytes + (x >> 3)] ?? 0) & (128 >> (x & 7))) !== 0;
    document.parts.push({
      kind: 'picture',
      centred: style.centred,
      width: widthBytes * 8,
      height,
      isBlack,
    });
    at += 8 + raster.length;
    return true;
  }
}

/** Each document as the text that stands on it. */
export function textsOf(paper: Paper): string[] {
  return paper.documents.map(({ parts }) =>
    parts.map((part) => (part.kind === 'line' ? part.text : '[gambar]')).join('\n'),
  );
}

function plainStyle() {
  return { centred: false, bold: false, wide: 1, tall: 1 };
}
