/*
 * Guards for menu deletion, stock counts, material edits, production and batch cancellation: they
 * resolve with nothing when the account may go on and reject with a message for the user
 * otherwise. Rights are read from the database at the moment of the call, so a caller must await
 * the guard before it writes anything.
 */
import {
  batchCancelRefusal,
  canDeleteMenu,
  holderOf,
  isSuperior,
  mayPostOpname,
  PESAN_BATAL_BATCH_BELUM_BERHAK,
  PESAN_BATAL_BATCH_HANYA_ATASAN,
  PESAN_TANPA_HAK_HAPUS_MENU,
} from '@/lib/people/hak-akses';
import { muatPelakuStaf, requireRight } from './person';

export function requireMenuDeleteRight(userId: string): Promise<void> {
  return requireRight(userId, canDeleteMenu, PESAN_TANPA_HAK_HAPUS_MENU);
}

export function requireOpnameRight(userId: string): Promise<void> {
  return requireRight(
    userId,
    mayPostOpname,
    'Stok opname hanya untuk owner atau manajer yang berhak mencatat mutasi stok.',
  );
}

/** No permission flag opens or closes the materials. */
export function assertCanEditMaterials(userId: string): Promise<void> {
  return requireRight(userId, isSuperior, 'Hanya owner atau manajer yang bisa mengubah data bahan baku.');
}

/** Whoever holds the flag, whatever their role: batches are recorded in the kitchen. */
export function assertCanRunProduction(userId: string): Promise<void> {
  return requireRight(
    userId,
    holderOf('can_input_stock_mutation'),
    'Anda tidak berhak menjalankan produksi.',
  );
}

/**
 * Goes round `requireRight`, whose yes or no could not pick between two messages: 'peran' and
 * 'hak' each throw their own, and any other answer lets the cancellation pass.
 */
export async function assertCanCancelBatch(userId: string): Promise<void> {
  const person = await muatPelakuStaf(userId);
  const refusal = batchCancelRefusal(person, person?.permissions);
  if (refusal === 'peran') throw new Error(PESAN_BATAL_BATCH_HANYA_ATASAN);
  if (refusal === 'hak') throw new Error(PESAN_BATAL_BATCH_BELUM_BERHAK);
}
