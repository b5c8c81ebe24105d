import { useQuery } from '@tanstack/react-query';
import { SelectField } from '@/components/ui/SelectField';
import type { CartLine } from '@/lib/order/cart-line';
import { techniciansQuery, type Technician } from '@/services/menu/technicians';
import { useCartStore } from '@/stores/cart.store';

/** Services are paid to those who did them, so each names its technician. */
export function TechnicianSelect({ line }: { line: CartLine }) {
  const { data } = useQuery(techniciansQuery());
  const isService = data?.idJasa.has(line.menu_item_id) || line.teknisi_id !== null;
  if (line.added_by_promo || !isService) return null;
  return (
    <SelectField
      label={`Teknisi ${line.name}`}
      hideLabel
      value={line.teknisi_id ?? ''}
      options={[
        { value: '', label: 'Pilih teknisi' },
        ...technicianChoices(data?.teknisi ?? [], line.teknisi_id).map(({ id, name }) => ({
          value: id,
          label: name,
        })),
      ]}
      onChange={(id) => useCartStore.getState().setItemTeknisi(line.line_id, id || null)}
    />
  );
}

/** Those at work now, and the one whom the line names already. */
function technicianChoices(
  technicians: readonly Technician[],
  chosenId: string | null,
): Pick<Technician, 'id' | 'name'>[] {
  const active = technicians.filter(({ is_active }) => is_active === 1);
  if (!chosenId || active.some(({ id }) => id === chosenId)) return active;
  const former = technicians.find(({ id }) => id === chosenId);
  return [...active, { id: chosenId, name: former ? `${former.name} (tidak aktif)` : 'Teknisi tercatat' }];
}
