import { getFirst, query, runBatch, type BatchStatement, type SqlValue } from '@/db/database';
import type { Tables } from '@/db/rows';
import { hasChanges, insertRow, updateRow } from '@/db/statements';
import { groupBy } from '@/lib/group-by';
import type { ModifierGroupWithOptions } from '@/lib/menu/modifier-choice';
import { newId } from '@/lib/uuid';
import { logMenuChange } from './menu-log';

export type ModifierGroup = Tables['modifiers'];
export type ModifierGroupInput = Pick<ModifierGroup, 'name' | 'is_required' | 'min_select' | 'max_select'>;

export function listModifierGroups(): Promise<ModifierGroup[]> {
  return query('SELECT * FROM modifiers WHERE is_active = 1 ORDER BY name');
}

/** Each with the number of items that offer it. */
export async function listModifierGroupsWithOptions(): Promise<
  (ModifierGroupWithOptions & { item_count: number })[]
> {
  const [groups, links] = await Promise.all([
    loadGroups('SELECT id FROM modifiers'),
    query<{ modifier_id: string; n: number }>(
      'SELECT modifier_id, COUNT(*) AS n FROM item_modifiers GROUP BY modifier_id',
    ),
  ]);
  const counts = new Map(links.map(({ modifier_id, n }) => [modifier_id, n]));
  return groups.map((group) => ({ ...group, item_count: counts.get(group.id) ?? 0 }));
}

/** What an item offers. */
export function listItemModifierGroups(itemId: string): Promise<ModifierGroupWithOptions[]> {
  return loadGroups('SELECT modifier_id FROM item_modifiers WHERE item_id = ?', [itemId]);
}

export async function createModifierGroup(
  { name, is_required, min_select, max_select }: ModifierGroupInput,
  userId: string,
): Promise<string> {
  assertCanBeChosen(min_select, max_select);
  const id = newId();
  const input = { name, is_required, min_select, max_select };
  await runBatch([insertRow('modifiers', { id, ...input, is_active: 1 })]);
  logMenuChange('modifier_create', userId, id, input);
  return id;
}

export async function updateModifierGroup(
  id: string,
  { name, is_required, min_select, max_select }: Partial<ModifierGroupInput>,
  userId: string,
): Promise<void> {
  const changes = { name, is_required, min_select, max_select };
  if (!hasChanges(changes)) return;
  if (min_select !== undefined && max_select !== undefined) assertCanBeChosen(min_select, max_select);
  await runBatch([updateRow('modifiers', id, { ...changes })]);
  logMenuChange('modifier_update', userId, id, changes);
}

/** Takes the group off every item, though its options and links stay stored. */
export async function deactivateModifierGroup(id: string, userId: string): Promise<void> {
  await runBatch([updateRow('modifiers', id, { is_active: 0 })]);
  logMenuChange('modifier_delete', userId, id);
}

/** Screens read the groups with their options. */
export function listModifierOptions(groupId: string): Promise<Tables['modifier_options'][]> {
  return query(
    'SELECT * FROM modifier_options WHERE modifier_id = ? AND is_active = 1 ORDER BY sort_order, name',
    [groupId],
  );
}

export async function createModifierOption(
  groupId: string,
  name: string,
  price: number,
  userId: string,
): Promise<string> {
  const id = newId();
  const last = await getFirst<{ position: number | null }>(
    'SELECT MAX(sort_order) AS position FROM modifier_options WHERE modifier_id = ?',
    [groupId],
  );
  await runBatch([
    insertRow('modifier_options', {
      id,
      modifier_id: groupId,
      name,
      price,
      is_active: 1,
      sort_order: (last?.position ?? -1) + 1,
    }),
  ]);
  logMenuChange('modifier_option_create', userId, id, { modifierId: groupId, name, price });
  return id;
}

export function deactivateModifierOption(id: string): Promise<void> {
  return runBatch([updateRow('modifier_options', id, { is_active: 0 })]);
}

/**
 * What an item offers now, for the batch that stores the item, whose record carries the links to the server. Only
 * what differs from the known links is written: somebody else may have linked another group meanwhile.
 */
export function modifierLinkStatements(
  itemId: string,
  chosen: readonly string[],
  known: readonly string[] = [],
): BatchStatement[] {
  const changes = [
    ...known
      .filter((id) => !chosen.includes(id))
      .map((id) => ({
        statement: 'DELETE FROM item_modifiers WHERE item_id = ? AND modifier_id = ?',
        values: [itemId, id],
      })),
    ...chosen
      .filter((id) => !known.includes(id))
      .map((id) => {
        const { statement, values } = insertRow('item_modifiers', { item_id: itemId, modifier_id: id });
        return { statement: `${statement} ON CONFLICT (item_id, modifier_id) DO NOTHING`, values };
      }),
  ];
  return changes.length > 0 ? [...changes, updateRow('menu_items', itemId, {})] : [];
}

/** Nobody could ever satisfy such a group, and where it is required its items couldn't be sold. */
function assertCanBeChosen(min: number | null, max: number | null): void {
  if (!max || max < 1) throw new Error('Pilihan maksimal harus 1 atau lebih.');
  if ((min ?? 0) > max) throw new Error('Pilihan minimal tidak boleh melebihi pilihan maksimal.');
}

/** The active groups among those that the query names, with their active options. */
async function loadGroups(
  which: string,
  values: readonly SqlValue[] = [],
): Promise<ModifierGroupWithOptions[]> {
  const [groups, options] = await Promise.all([
    query<Omit<ModifierGroupWithOptions, 'options'>>(
      `SELECT id, name, is_required, min_select, max_select
       FROM modifiers WHERE is_active = 1 AND id IN (${which}) ORDER BY name, id`,
      values,
    ),
    query<ModifierGroupWithOptions['options'][number]>(
      `SELECT id, modifier_id, name, price FROM modifier_options
       WHERE is_active = 1 AND modifier_id IN (${which}) ORDER BY sort_order, name`,
      values,
    ),
  ]);
  const optionsOf = groupBy(options, (option) => option.modifier_id);
  return groups.map((group) => ({ ...group, options: optionsOf.get(group.id) ?? [] }));
}
