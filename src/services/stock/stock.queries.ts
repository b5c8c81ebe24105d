/*
 * Builds the React Query options for materials, outlet stock and recipe lines, with each key
 * carrying the argument that its fetch uses, so that results for different arguments are cached
 * apart.
 */
import { queryOptions } from '@tanstack/react-query';
import { listMaterials } from './materials';
import { listRecipeLines } from './recipes';
import { listMaterialStock } from './stock';

export const materialsQuery = (withInactive = false) =>
  queryOptions({
    queryKey: ['materials', withInactive ? 'semua' : 'aktif'],
    queryFn: () => listMaterials(withInactive),
  });

export const stocksQuery = (outletId: string) =>
  queryOptions({ queryKey: ['stocks', outletId], queryFn: () => listMaterialStock(outletId) });

export const recipeQuery = (itemId: string) =>
  queryOptions({ queryKey: ['recipe', itemId], queryFn: () => listRecipeLines(itemId) });
