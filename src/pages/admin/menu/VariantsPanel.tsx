/*
 * Shows one product's variants in a detail panel, where each can be switched on or off or removed,
 * and a new one added with its price. The variants come from a query on the product's id, and
 * nothing is kept as a draft here: each button calls its service at once. Switching and removing
 * run through the shared act helper, while adding hands its promise to NewPricedName.
 */
import { useQuery } from '@tanstack/react-query';
import { OwnerDecides } from '@/components/OwnerDecides';
import { Button } from '@/components/ui/Button';
import { DetailPanel } from '@/components/ui/DetailPanel';
import { useAct } from '@/components/use-act';
import { formatRupiah } from '@/lib/money/money';
import { allVariantsQuery } from '@/services/menu/menu.queries';
import type { MenuItemRow } from '@/services/menu/menu.service';
import { createItemVariant, deleteItemVariant, updateItemVariant } from '@/services/menu/variants';
import { useAuthStore } from '@/stores/auth.store';
import { NewPricedName, PricedRow } from './PricedRows';

/** One product's variants, which change at once. */
export function VariantsPanel({ item, onClose }: { item: MenuItemRow; onClose: () => void }) {
  const { data: variants } = useQuery(allVariantsQuery(item.id));
  // The acting user's id goes along with each create, update and delete.
  const userId = useAuthStore((state) => state.currentUser?.id ?? '');
  // A single flag for all rows: while one variant is being switched or removed, the switch buttons
  // of the others are disabled too.
  const { act, busy } = useAct();
  return (
    <DetailPanel
      title={item.name}
      subtitle={`Harga biasa ${formatRupiah(item.base_price)}`}
      onClose={onClose}
    >
      {/* Beside this, the list says so already. */}
      <OwnerDecides className="lebar:hidden" />
      {variants?.length === 0 && <p className="text-tinta-2">Belum ada varian.</p>}
      <ul>
        {variants?.map(({ id, name, price, is_active }) => (
          <PricedRow
            key={id}
            name={name}
            price={price}
            isOff={is_active !== 1}
            busy={busy}
            action={
              <Button
                size="sedang"
                kind="polos"
                disabled={busy}
                onClick={() =>
                  act(() => updateItemVariant(id, { is_active: is_active === 1 ? 0 : 1 }, userId))
                }
              >
                {is_active === 1 ? 'Nonaktifkan' : 'Aktifkan'}
              </Button>
            }
            onRemove={() => act(() => deleteItemVariant(id, userId))}
          />
        ))}
      </ul>
      <NewPricedName
        label="Nama varian"
        example="Large"
        onAdd={(name, price) => createItemVariant(item.id, name, price, userId)}
      />
    </DetailPanel>
  );
}
