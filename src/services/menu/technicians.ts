/*
 * Loads the technicians together with the ids of the menu items whose jenis_item is 'jasa', as one
 * cached result.
 */
import { queryOptions } from '@tanstack/react-query';
import { query } from '@/db/database';
import type { Tables } from '@/db/rows';

export type Technician = Pick<Tables['teknisi'], 'id' | 'name' | 'is_active'>;

/** Who does services, and which menu items are services. */
export const techniciansQuery = () =>
  queryOptions({
    queryKey: ['teknisi-kasir'],
    queryFn: async () => {
      const [teknisi, idJasa] = await Promise.all([listTechnicians(), listServiceItemIds()]);
      // A set, so that checking whether an item is a service needs no search through a list.
      return { teknisi, idJasa: new Set(idJasa) };
    },
  });

/**
 * Inactive ones are included; is_active lets the caller tell them apart. The id keeps equal names
 * in a steady order.
 */
export function listTechnicians(): Promise<Technician[]> {
  return query('SELECT id, name, is_active FROM teknisi ORDER BY name COLLATE NOCASE, id');
}

export async function listServiceItemIds(): Promise<string[]> {
  const items = await query<{ id: string }>("SELECT id FROM menu_items WHERE jenis_item = 'jasa'");
  return items.map(({ id }) => id);
}
