import { ALIGN_CENTER, buildBitmapCommand, encodeText } from '@/lib/escpos';
import { wrapWords } from '@/lib/text';
import { documentBytes, styledLinesToEscPos, type StyledLine, type PaperLook } from './styled-line';
import { encodeQr, qrModuleScale, qrToRaster } from './qr-raster';
import { RECEIPT_COLUMNS, type PaperWidth } from './receipt-lines';

/** A slip with a code to scan between its lines. */
export interface QrPage {
  atas: StyledLine[];
  bawah: StyledLine[];
}

/** Without a link, there is no code. */
export async function qrPageToEscPos(
  { atas, bawah }: QrPage,
  link: string,
  widthMm: PaperWidth,
  autoCut: boolean,
): Promise<Uint8Array<ArrayBuffer>> {
  return documentBytes(
    autoCut,
    ...styledLinesToEscPos(atas),
    ...(link ? await codeOf(link, widthMm) : []),
    ...styledLinesToEscPos(bawah),
  );
}

/** As many lines as the texts need; an empty one needs none. */
export function wrappedLines(widthMm: PaperWidth, look?: PaperLook): (...texts: string[]) => StyledLine[] {
  return (...texts) =>
    texts.flatMap((whole) => wrapWords(whole, RECEIPT_COLUMNS[widthMm]).map((text) => ({ text, look })));
}

async function codeOf(link: string, widthMm: PaperWidth): Promise<Uint8Array[]> {
  const modules = await encodeQr(link);
  const { data, lebarBait, tinggi } = qrToRaster(modules, qrModuleScale(modules.size, widthMm));
  return [ALIGN_CENTER, buildBitmapCommand(data, lebarBait, tinggi), encodeText('\n')];
}
