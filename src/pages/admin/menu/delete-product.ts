import { showToast } from '@/components/ui/Toast';
import { waitsForOwner } from '@/services/central/owner-decides';
import { deleteMenuItem } from '@/services/menu/menu.service';

/** Takes the product off the menu, and says where that isn't the end of it. */
export async function deleteProduct(
  { id, name }: { id: string; name: string },
  userId: string,
): Promise<void> {
  const { paketTerdampak: bundles } = await deleteMenuItem(id, userId);
  const waits = await waitsForOwner('menu_items', id);
  if (!waits && bundles.length === 0) return;
  const deleted = waits ? 'baru terhapus setelah disetujui owner di dashboard' : 'sudah dihapus';
  const left = bundles.length > 0 ? `, tetapi masih ikut terjual di paket ${bundles.join(', ')}` : '';
  showToast(`${name} ${deleted}${left}.`);
}
