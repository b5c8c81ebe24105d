import { muatPelakuStaf } from '@/services/accounts/pelaku-staf';
import { isActiveUser, isOwnerOrManager } from '@/lib/people/hak-akses';

/** Whether the user is an owner or manager, as the database knows it now. */
export async function isActiveSuperior(userId: string | null | undefined): Promise<boolean> {
  const user = userId ? await muatPelakuStaf(userId) : null;
  return isActiveUser(user) && isOwnerOrManager(user.role);
}
