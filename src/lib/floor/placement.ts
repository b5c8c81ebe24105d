/** What is drawn on a room's plan, in the plan's own units from its top left corner. */
export interface PlanItem {
  /** Null until the item has been given a place. */
  x: number | null;
  y: number | null;
  lebar: number;
  tinggi: number;
  rotasi: number;
}

export type PlacedItem = PlanItem & { x: number; y: number };

const PLAN_GRID = 20;
const MARGIN = 2 * PLAN_GRID;
const GAP = PLAN_GRID;
export const DEFAULT_PLAN_WIDTH = 1000;
export const DEFAULT_PLAN_HEIGHT = 640;

interface Size {
  width: number;
  height: number;
}

/** Nothing is drawn at an angle: a quarter turn only exchanges the two sizes. */
export function rotatedFootprint({ lebar, tinggi, rotasi }: Omit<PlanItem, 'x' | 'y'>): Size {
  const isTurned = rotasi === 90 || rotasi === 270;
  return isTurned ? { width: tinggi, height: lebar } : { width: lebar, height: tinggi };
}

/** Whoever has no place yet gets the first free one, row by row. Ornaments go before tables. */
export function autoPlaceItems<Item extends PlanItem>(
  items: readonly Item[],
  canvas: Size,
): (Item & PlacedItem)[] {
  const placed: PlacedItem[] = items.filter(hasPlace);
  return items.map((item) => {
    if (hasPlace(item)) return item;
    const found = { ...item, ...findFreeSpot(item, placed, canvas) };
    placed.push(found);
    return found;
  });
}

export function findFreeSpot(
  item: PlanItem,
  placed: readonly PlacedItem[],
  canvas: Size,
): { x: number; y: number } {
  const { width, height } = rotatedFootprint(item);
  for (let y = MARGIN; y <= canvas.height - height; y += PLAN_GRID) {
    for (let x = MARGIN; x <= canvas.width - width;) {
      const spot = { ...item, x, y };
      const blocking = placed.find((other) => itemsOverlap(spot, other, GAP));
      if (!blocking) return { x, y };
      // Nothing on this line is free before that one ends.
      const end = blocking.x + rotatedFootprint(blocking).width + GAP;
      x = MARGIN + Math.ceil((end - MARGIN) / PLAN_GRID) * PLAN_GRID;
    }
  }
  return { x: MARGIN, y: snapToGrid(lowestEdge(placed) + MARGIN) };
}

/** Whether they come closer to each other than the gap. */
export function itemsOverlap(a: PlacedItem, b: PlacedItem, gap: number): boolean {
  const [one, other] = [rotatedFootprint(a), rotatedFootprint(b)];
  return (
    a.x < b.x + other.width + gap &&
    b.x < a.x + one.width + gap &&
    a.y < b.y + other.height + gap &&
    b.y < a.y + one.height + gap
  );
}

/** The room's own height, or more where something stands below it. */
export function planHeight(items: readonly PlacedItem[], roomHeight: number): number {
  const bottom = lowestEdge(items);
  return bottom > roomHeight ? snapToGrid(bottom + MARGIN) : roomHeight;
}

/** A room is drawn once somebody has laid it out. */
export function roomHasLayout(room: {
  meja: readonly { pos_x: number | null }[];
  ornamen: readonly unknown[];
}): boolean {
  return room.ornamen.length > 0 || room.meja.some(({ pos_x }) => pos_x !== null);
}

export function snapToGrid(value: number): number {
  return Math.round(value / PLAN_GRID) * PLAN_GRID;
}

function hasPlace<Item extends PlanItem>(item: Item): item is Item & PlacedItem {
  return item.x !== null && item.y !== null;
}

function lowestEdge(items: readonly PlacedItem[]): number {
  return Math.max(0, ...items.map((item) => item.y + rotatedFootprint(item).height));
}
