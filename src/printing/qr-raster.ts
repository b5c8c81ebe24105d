import type { PaperWidth } from './receipt-lines';

/** The dark and light squares of a code. */
export interface QrModules {
  size: number;
  get: (column: number, row: number) => boolean;
}

/** Rows from the top, the leftmost dot in the highest bit, 1 is black. */
export interface Raster {
  data: Uint8Array;
  lebarBait: number;
  tinggi: number;
}

const QUIET_ZONE = 2;
/** How wide a code should be, in dots. */
const TARGET_DOTS = { 58: 240, 80: 300 } as const satisfies Record<PaperWidth, number>;

export async function encodeQr(text: string): Promise<QrModules> {
  const { create } = await import('qrcode');
  const { modules } = create(text, { errorCorrectionLevel: 'M' });
  return { size: modules.size, get: (column, row) => Boolean(modules.get(row, column)) };
}

export function qrToRaster(modules: QrModules, dots: number, quietZone = QUIET_ZONE): Raster {
  const side = (modules.size + 2 * quietZone) * dots;
  const lebarBait = Math.ceil(side / 8);
  const data = new Uint8Array(lebarBait * side);
  const isModule = (place: number) => place >= 0 && place < modules.size;
  for (let y = 0; y < side; y += 1) {
    const row = Math.floor(y / dots) - quietZone;
    for (let x = 0; x < side; x += 1) {
      const column = Math.floor(x / dots) - quietZone;
      if (!isModule(row) || !isModule(column) || !modules.get(column, row)) continue;
      data[y * lebarBait + (x >> 3)]! |= 128 >> (x & 7);
    }
  }
  return { data, lebarBait, tinggi: side };
}

/** Dots a module: as large as the paper carries, and never too fine for a phone's camera. */
export function qrModuleScale(modules: number, widthMm: PaperWidth, quietZone = QUIET_ZONE): number {
  return Math.max(2, Math.floor(TARGET_DOTS[widthMm] / (modules + 2 * quietZone)));
}
