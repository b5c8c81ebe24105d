import { muatPelakuStaf } from '@/services/accounts/pelaku-staf';
import { canDeleteMenu, PESAN_TANPA_HAK_HAPUS_MENU } from '@/lib/people/hak-akses';

/** Judged by the rights as they are stored now. */
export async function requireMenuDeleteRight(userId: string): Promise<void> {
  const user = await muatPelakuStaf(userId);
  if (!canDeleteMenu(user, user?.permissions)) throw new Error(PESAN_TANPA_HAK_HAPUS_MENU);
}
