import { queryOptions } from '@tanstack/react-query';
import { listBundleComponents } from './bundles';
import { listMenuCategories } from './categories';
import { getMenuItem, listMenuItems } from './menu.service';
import { listModifierGroups, listModifierGroupsWithOptions } from './modifiers';
import { listItemVariants } from './variants';

/** What the back office edits: also what the counter doesn't offer now. */

export const menuItemsQuery = queryOptions({
  queryKey: ['menu-items', 'all'],
  queryFn: () => listMenuItems(),
  meta: { reads: ['menu_items', 'menu_categories', 'menu_images'] },
});

export const menuItemQuery = (id: string) =>
  queryOptions({
    queryKey: ['menu-items', 'one', id],
    queryFn: () => getMenuItem(id),
    meta: { reads: ['menu_items'] },
  });

export const allCategoriesQuery = queryOptions({
  queryKey: ['menu-categories', 'all'],
  queryFn: listMenuCategories,
  meta: { reads: ['menu_categories'] },
});

export const modifierGroupsQuery = queryOptions({
  queryKey: ['modifiers'],
  queryFn: listModifierGroups,
  meta: { reads: ['modifiers'] },
});

export const modifierGroupsWithOptionsQuery = queryOptions({
  queryKey: ['modifiers-with-options'],
  queryFn: listModifierGroupsWithOptions,
  meta: { reads: ['modifiers', 'modifier_options', 'item_modifiers'] },
});

export const allVariantsQuery = (itemId: string) =>
  queryOptions({
    queryKey: ['item-variants', itemId, 'all'],
    queryFn: () => listItemVariants(itemId),
    meta: { reads: ['item_variants'] },
  });

export const bundleComponentsQuery = (bundleId: string) =>
  queryOptions({
    queryKey: ['bundle-components', bundleId],
    queryFn: () => listBundleComponents(bundleId),
    meta: { reads: ['menu_item_components', 'menu_items'] },
  });
