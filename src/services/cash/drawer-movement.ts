import type { Obstacle } from '@/db/checked-change';
import type { BatchStatement } from '@/db/database';
import { insertRow } from '@/db/statements';
import { nowIso } from '@/lib/time';
import { newId } from '@/lib/uuid';
import { drawerTooEmpty, shiftClosed } from './drawer-cash';

interface Movement {
  type: 'cash_in' | 'cash_out';
  amount: number;
  description: string;
  userId: string;
  kind?: string;
  /** Where it follows from what the payment is for. */
  id?: string;
}

/** What a payment does to the drawer of an open shift, and what would stop it. Without a shift, nothing. */
export function moveDrawerCash(
  shiftId: string | null,
  movement: Movement,
): { movementId: string | null; obstacles: Obstacle[]; statements: BatchStatement[] } {
  if (!shiftId) return { movementId: null, obstacles: [], statements: [] };
  const movementId = movement.id ?? newId();
  return {
    movementId,
    obstacles: [
      shiftClosed(shiftId),
      ...(movement.type === 'cash_out' ? [drawerTooEmpty(shiftId, movement.amount)] : []),
    ],
    statements: [movementStatement(movementId, shiftId, movement)],
  };
}

export function movementStatement(id: string, shiftId: string, movement: Movement): BatchStatement {
  const { type, amount, description, userId, kind } = movement;
  return insertRow('cash_mutations', {
    id,
    shift_id: shiftId,
    type,
    amount,
    description,
    created_at: nowIso(),
    created_by: userId,
    jenis: kind,
  });
}
