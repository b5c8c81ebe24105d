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

/**
 * Where everything in a room is drawn. On an upright phone the plan lies a quarter turn clockwise: it then fills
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
  const boxes = placed.map((item): Box => {
    const size = rotatedFootprint(item);
    if (!isTurned) return { x: item.x, y: item.y, ...size };
    return { x: height - item.y - size.height, y: item.x, width: size.height, height: size.width };
  });
  return {
    ...(isTurned ? { width: height, height: canvas.width } : { width: canvas.width, height }),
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

function planItem({
  pos_x,
  pos_y,
  lebar,
  tinggi,
  rotasi,
}: FloorRoom['ornamen'][number] | FloorTable): PlanItem {
  return { x: pos_x, y: pos_y, lebar, tinggi, rotasi };
}
