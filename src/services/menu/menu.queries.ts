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
});

export const menuItemQuery = (id: string) =>
  queryOptions({
    queryKey: ['menu-items', 'one', id],
    queryFn: () => getMenuItem(id),
  });

export const allCategoriesQuery = queryOptions({
  queryKey: ['menu-categories', 'all'],
  queryFn: listMenuCategories,
});

export const modifierGroupsQuery = queryOptions({
  queryKey: ['modifiers'],
  queryFn: listModifierGroups,
});

export const modifierGroupsWithOptionsQuery = queryOptions({
  queryKey: ['modifiers-with-options'],
  queryFn: listModifierGroupsWithOptions,
});

export const allVariantsQuery = (itemId: string) =>
  queryOptions({
    queryKey: ['item-variants', itemId, 'all'],
    queryFn: () => listItemVariants(itemId),
  });

export const bundleComponentsQuery = (bundleId: string) =>
  queryOptions({
    queryKey: ['bundle-components', bundleId],
    queryFn: () => listBundleComponents(bundleId),
  });
