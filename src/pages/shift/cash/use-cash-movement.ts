/*
 * Holds the entries of one cash movement and records them as a cash mutation or as a drawer
 * purchase, depending on the kind. Both ways check the input first and then call their service
 * inside withApproval, which supplies the approver. The entries are kept as a draft under the
 * shift's id, which is cleared only once a save has succeeded.
 */
import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { useSave } from '@/components/use-save';
import { useWithApproval } from '@/components/use-with-approval';
import {
  DRAWER_PURCHASE_KIND,
  isKasbonKind,
  validateCashMovementInput,
  type CashDirection,
} from '@/lib/cash/cash-kinds';
import { isOwnerOrManager } from '@/lib/people/hak-akses';
import { recordCashMutation } from '@/services/cash/cash-movement.service';
import { recordDrawerPurchase } from '@/services/cash/drawer-purchase';
import { deleteExpensePhotoFile, saveExpensePhoto } from '@/services/cash/expense-photo';
import { activeUsersQuery } from '@/services/cash/shift.queries';
import type { ShiftRow } from '@/services/cash/shift.service';
import { useAuthStore } from '@/stores/auth.store';
import { useDraft } from '@/stores/drafts.store';

const EMPTY = {
  direction: 'cash_in' as CashDirection,
  /** Null for the usual one. */
  kind: null as string | null,
  amount: '',
  description: '',
  categoryId: '',
  photo: null as Blob | null,
  partyUserId: '',
  partyName: '',
};
type Entries = typeof EMPTY;

/**
 * What is typed of a movement, and its way into the drawer's record. It is one movement: whoever began it in the wrong
 * direction turns it round, and nothing of it waits in the other one.
 */
export function useCashMovement(shift: ShiftRow, onDone: () => void) {
  const user = useAuthStore((state) => state.currentUser);
  const userId = user?.id ?? '';
  const isSuperior = isOwnerOrManager(user?.role);
  const people = useQuery(activeUsersQuery);
  const [draft, setEntries] = useDraft<Entries>(`kas ${shift.id}`);
  const entries = draft ?? EMPTY;
  // Starts from the draft, so a movement begun as money going out comes back that way. From then
  // on this state leads and is copied into the draft.
  const [direction, setDirection] = useState(entries.direction);
  const usualKind = direction === 'cash_out' ? DRAWER_PURCHASE_KIND.key : 'lain';
  const kind = entries.kind ?? usualKind;
  const { withApproval, pinPad } = useWithApproval();
  const isPurchase = kind === DRAWER_PURCHASE_KIND.key;
  const isLoan = isKasbonKind(kind);
  const amount = Number(entries.amount);
  const description = entries.description.trim();
  const partyName = people.data?.find(({ id }) => id === entries.partyUserId)?.name ?? entries.partyName;

  const recordMovement = async () => {
    // Written as a negation so that NaN is refused too, along with 0 and an empty field, which
    // Number turns into 0.
    if (!(amount > 0)) throw new Error('Jumlah harus lebih dari 0.');
    const missing = validateCashMovementInput({ direction, kind, amount, partyName });
    if (missing) throw new Error(missing);
    await withApproval((approvedBy) =>
      recordCashMutation({
        shiftId: shift.id,
        type: direction,
        amount,
        description,
        userId,
        approvedBy,
        kind,
        partyUserId: (isLoan && entries.partyUserId) || null,
        partyName: isLoan && !entries.partyUserId ? entries.partyName : null,
      }),
    );
  };

  const recordPurchase = async () => {
    if (!(amount > 0)) throw new Error('Jumlah harus lebih dari 0.');
    if (!entries.categoryId) throw new Error('Pilih kategori belanja.');
    // The photo is saved first because the purchase record needs its path. Whatever throws after
    // this must therefore pass through the catch.
    const photoPath = entries.photo && (await saveExpensePhoto(entries.photo));
    try {
      await withApproval((approvedBy) =>
        recordDrawerPurchase({
          outletId: shift.outlet_id ?? '',
          shiftId: shift.id,
          categoryId: entries.categoryId,
          description,
          amount,
          userId,
          approvedBy,
          photoPath,
        }),
      );
    } catch (error) {
      // The purchase wasn't recorded, so nothing will ever name the file.
      await deleteExpensePhotoFile(photoPath);
      // Thrown again so that the save counts as failed, and the draft isn't cleared.
      throw error;
    }
  };

  const saving = useSave(isPurchase ? recordPurchase : recordMovement, {
    onDone: () => {
      setEntries(() => undefined);
      onDone();
    },
  });
  return {
    direction,
    kind,
    isPurchase,
    isLoan,
    isSuperior,
    people,
    amount,
    entries,
    change: (changes: Partial<Entries>) => {
      saving.forget();
      // The first change creates the draft from EMPTY, which says cash_in, so the current
      // direction has to be written along with it.
      setEntries((before = EMPTY) => ({ ...before, direction, ...changes }));
    },
    turnTo: (next: CashDirection) => {
      if (next === direction) return;
      saving.forget();
      setDirection(next);
      // The amount and description stay, but the kind returns to the usual one, since each
      // direction has its own kinds. Without a draft there is nothing to turn.
      setEntries((before) => before && { ...before, direction: next, kind: null });
    },
    save: () => saving.save(),
    pinPad,
    busy: saving.busy,
    error: saving.error,
  };
}

export type MovementForm = ReturnType<typeof useCashMovement>;
