/*
 * Gives each category a select for the printer its dishes go to. The query holds the current
 * places, and a choice is saved at once for that one category.
 */
import { useQuery } from '@tanstack/react-query';
import { Panel } from '@/components/ui/Panel';
import { SelectField } from '@/components/ui/SelectField';
import { useAct } from '@/components/use-act';
import { setCategoryPrinter } from '@/printing/printer-configs';
import { categoryPrintersQuery } from '@/services/printing/printer.queries';

/**
 * Not printing is a value of its own, saved like any place.
 */
const PLACES = [
  { value: 'kasir', label: 'Kasir' },
  { value: 'dapur', label: 'Dapur' },
  { value: 'bar', label: 'Bar' },
  { value: 'none', label: 'Tidak dicetak' },
] as const;

/** Where each category's dishes are made. */
export function CategoryRouting() {
  const { data: categories = [] } = useQuery(categoryPrintersQuery);
  const { act } = useAct();
  // Also covers the time before the categories are read, as the list is empty until then.
  if (categories.length === 0) return null;
  return (
    <Panel title="Kategori → Printer">
      <div className="grid gap-3 tegak:grid-cols-2 lebar:grid-cols-3">
        {categories.map(({ id, name, printer }) => (
          <SelectField
            key={id}
            label={name}
            value={printer}
            options={PLACES}
            onChange={(place) => act(() => setCategoryPrinter(id, place))}
          />
        ))}
      </div>
    </Panel>
  );
}
