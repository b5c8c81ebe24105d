import { muatPelakuStaf } from '@/services/accounts/pelaku-staf';
import { isActiveUser, isOwnerOrManager } from '@/lib/people/hak-akses';

/** The role decides; no permission flag opens or closes the materials. */
export async function assertCanEditMaterials(userId: string): Promise<void> {
  const user = await muatPelakuStaf(userId);
  if (!isActiveUser(user) || !isOwnerOrManager(user.role)) {
    throw new Error('Hanya owner atau manajer yang bisa mengubah data bahan baku.');
  }
}
