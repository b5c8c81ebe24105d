import { queryOptions, type QueryClient } from '@tanstack/react-query';
import { listBundleComponents } from './bundles';
import { listMenuCategories } from './categories';
import { listMenuItems } from './menu.service';
import { listModifierGroups, listModifierGroupsWithOptions } from './modifiers';

/** What those see who keep the menu. The counter's own reads are in `sale-menu.queries`. */

export const allMenuCategoriesQuery = queryOptions({
  queryKey: ['menu-categories', 'semua'],
  queryFn: listMenuCategories,
});

export const menuItemsQuery = (categoryId?: string) =>
  queryOptions({
    queryKey: ['menu-items', 'semua', categoryId ?? null],
    queryFn: () => listMenuItems({ categoryId }),
  });

export const modifierGroupsQuery = queryOptions({ queryKey: ['modifiers'], queryFn: listModifierGroups });

export const modifierGroupsWithOptionsQuery = queryOptions({
  queryKey: ['modifiers-with-options'],
  queryFn: listModifierGroupsWithOptions,
});

export const bundleComponentsQuery = (bundleId: string) =>
  queryOptions({
    queryKey: ['bundle-components', bundleId],
    queryFn: () => listBundleComponents(bundleId),
  });

const MENU_KEYS = [
  'menu-items',
  'menu-categories',
  'menu-meta',
  'menu-primary-images',
  'item-variants',
  'item-modifiers',
  'modifiers',
  'modifiers-with-options',
  'bundle-components',
  'price-overrides',
  'price-level-items',
];

/** After every change to the menu: the counter must not go on selling at an old price. */
export async function refreshMenu(cache: QueryClient): Promise<void> {
  await Promise.all(MENU_KEYS.map((key) => cache.invalidateQueries({ queryKey: [key] })));
}
