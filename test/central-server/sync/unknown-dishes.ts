import { textOf } from '@/lib/parse-object';
import type { Business } from '#test/central-server/business';

const NAMED_BY_BILLS = {
  menu_item_id: 'menu_items',
  child_item_id: 'menu_items',
  variant_id: 'item_variants',
  option_id: 'modifier_options',
};

/** So begins its refusal. */
export const UNKNOWN_DISHES = 'Menu di nota ini tidak dikenal';

/** A server that takes no bill with a dish that neither the dashboard nor a tablet has told it of. */
export function refuseUnknownDishes({ sync }: Business): NonNullable<Business['sync']['overrule']> {
  const known = new Set<string>();
  const tables = [...new Set(Object.values(NAMED_BY_BILLS))];
  const lookAround = () => {
    for (const table of tables)
      for (const { id } of sync.records.rows(table)) known.add(`${table}:${textOf(id)}`);
  };
  lookAround();
  return (table, row, children = []) => {
    if (tables.includes(table)) known.add(`${table}:${textOf(row.id)}`);
    if (table !== 'orders') return undefined;
    const named = children.flatMap(({ data }) =>
      Object.entries(NAMED_BY_BILLS).flatMap(([column, list]) =>
        data[column] ? [`${list}:${textOf(data[column])}`] : [],
      ),
    );
    const isKnown = (dish: string) => known.has(dish);
    if (!named.every(isKnown)) lookAround();
    const unknown = named.filter((dish) => !isKnown(dish));
    return unknown.length > 0
      ? { status: 'rejected', error: `${UNKNOWN_DISHES}: ${unknown.join()}` }
      : undefined;
  };
}
