import { canDeleteMenu, isSuperior, mayPostOpname, PESAN_TANPA_HAK_HAPUS_MENU } from '@/lib/people/hak-akses';
import { requireRight } from './person';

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
