import { quietMoment } from '@/lib/quiet-moment';
import { dishPicture } from './dish-picture';
import { pictureOf, type DrawingName } from './drawing-pictures';

/** Of the bitmaps, in the pixels of a screen that isn't magnified: the largest dish in a list, and sharp when it is small. */
const SIDE = 96;

const ruled = new Set<DrawingName>();
let rules: CSSStyleSheet | undefined;

/**
 * The ground of an element that shows a dish in a list; its text is what is written on the plate. All rows share one
 * rule with one bitmap: shapes would be gone through anew for each row that is painted.
 */
export function dishDrawing(name: DrawingName): string {
  if (!ruled.has(name)) {
    ruled.add(name);
    addRules(name);
  }
  return `gambar-${name} bg-center bg-no-repeat font-tebal text-[#5a3d2b] forced-color-adjust-none`;
}

/** Each in a quiet moment: the letter that first finds a dish would wait for its picture. */
export async function prepareDishDrawings(dishes: readonly string[]): Promise<void> {
  await quietMoment();
  for (const name of new Set(dishes.map((dish) => dishPicture(dish).drawing))) {
    await quietMoment();
    dishDrawing(name);
  }
}

function addRules(name: DrawingName): void {
  if (!rules) {
    rules = new CSSStyleSheet();
    document.adoptedStyleSheets = [...document.adoptedStyleSheets, rules];
  }
  for (const theme of ['terang', 'gelap'] as const) {
    const place = rules.insertRule(`[data-tema='${theme}'] .gambar-${name} {}`, rules.cssRules.length);
    const { style } = rules.cssRules[place] as CSSStyleRule;
    const shapes = pictureOf(name, theme);
    style.backgroundImage = `url("${shapes}")`;
    // The shapes stay where the browser can't make a bitmap.
    void bitmapOf(shapes).then(
      (bitmap) => (style.backgroundImage = `url("${bitmap}")`),
      () => {},
    );
  }
}

/** Kept, so that the browser has them at hand. */
const bitmaps: HTMLImageElement[] = [];

async function bitmapOf(shapes: string): Promise<string> {
  await quietMoment();
  const side = Math.ceil(SIDE * devicePixelRatio);
  const canvas = new OffscreenCanvas(side, side);
  canvas.getContext('2d')!.drawImage(await load(shapes), 0, 0, side, side);
  const bitmap = await load(URL.createObjectURL(await canvas.convertToBlob()));
  bitmaps.push(bitmap);
  return bitmap.src;
}

async function load(address: string): Promise<HTMLImageElement> {
  const image = new Image();
  image.src = address;
  await image.decode();
  return image;
}
