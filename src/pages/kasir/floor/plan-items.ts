import {
  autoPlaceItems,
  DEFAULT_PLAN_HEIGHT,
  DEFAULT_PLAN_WIDTH,
  planHeight,
  rotatedFootprint,
  type PlanItem,
} from '@/lib/floor/placement';
import type { FloorTableStatus } from '@/lib/floor/table-status';
import type { FloorRoom, FloorTable } from '@/services/floor/rooms';

/** A place on the drawn plan, in the plan's own units. */
export interface Box {
  x: number;
  y: number;
  width: number;
  height: number;
}

export interface DrawnTable extends Box {
  table: FloorTable;
  status: FloorTableStatus;
}

export interface DrawnOrnament extends Box {
  id: string;
  kind: string;
  label: string;
}

export interface DrawnPlan {
  width: number;
  height: number;
  tables: DrawnTable[];
  ornaments: DrawnOrnament[];
}

/** Around what stands there: chairs, captions and ribbons reach so far. */
const MARGIN = 30;

/**
 * Where everything in a room is drawn, without what is empty around it. On an upright phone the plan lies a quarter turn clockwise: it then fills
 * the width, and one thumb scrolls it.
 */
export function drawnPlan(
  room: FloorRoom,
  statusOf: (table: FloorTable) => FloorTableStatus,
  isTurned: boolean,
): DrawnPlan {
  const canvas = {
    width: room.denah_lebar || DEFAULT_PLAN_WIDTH,
    height: room.denah_tinggi || DEFAULT_PLAN_HEIGHT,
  };
  const placed = autoPlaceItems<PlanItem>([...room.ornamen, ...room.meja].map(planItem), canvas);
  const height = planHeight(placed, canvas.height);
  const places = placed.map((item): Box => {
    const size = rotatedFootprint(item);
    if (!isTurned) return { x: item.x, y: item.y, ...size };
    return { x: height - item.y - size.height, y: item.x, width: size.height, height: size.width };
  });
  const left = Math.min(...places.map(({ x }) => x)) - MARGIN;
  const top = Math.min(...places.map(({ y }) => y)) - MARGIN;
  const boxes = places.map((box): Box => ({ ...box, x: box.x - left, y: box.y - top }));
  return {
    width: Math.max(...boxes.map((box) => box.x + box.width)) + MARGIN,
    height: Math.max(...boxes.map((box) => box.y + box.height)) + MARGIN,
    ornaments: room.ornamen.map(({ id, jenis: kind, label }, index) => ({
      id,
      kind,
      label,
      ...boxes[index]!,
    })),
    tables: room.meja.map((table, index) => ({
      table,
      status: statusOf(table),
      ...boxes[room.ornamen.length + index]!,
    })),
  };
}

/** A finger hits no less. */
const LEAST_TABLE_PX = 48;
const LARGEST_SCALE = 2;

/** Pixels of one plan unit, so that all is in view. Where tables would be too small then, the plan scrolls down. */
export function fittingScale(plan: DrawnPlan, box: { width: number; height: number }): number {
  const [inWidth, inHeight] = [box.width / plan.width, box.height / plan.height];
  const smallest = Math.min(...plan.tables.map(({ width, height }) => Math.min(width, height)));
  return Math.min(inWidth, Math.max(LEAST_TABLE_PX / smallest, Math.min(inHeight, LARGEST_SCALE)));
}

function planItem({
  pos_x,
  pos_y,
  lebar,
  tinggi,
  rotasi,
}: FloorRoom['ornamen'][number] | FloorTable): PlanItem {
  return { x: pos_x, y: pos_y, lebar, tinggi, rotasi };
}
