/*
 * Handles the choice of options for a menu item, kept as lists of option ids under each group's
 * id. A tap goes through toggleOption, which keeps the maximum but lets the choice fall below the
 * minimum. modifierRefusal then tells whether the whole choice can be taken, and chosenModifiers
 * turns the ids into entries with name and price for the cart.
 */
import type { ChosenModifier } from '@/lib/order/cart-line';

export interface ModifierGroupWithOptions {
  id: string;
  name: string;
  is_required: number;
  min_select: number;
  max_select: number;
  options: { id: string; modifier_id: string; name: string; price: number }[];
}

export function modifierGroupHint({ is_required, min_select, max_select }: ModifierGroupWithOptions): string {
  if (is_required === 1) {
    return `Wajib pilih ${min_select === max_select ? max_select : `${min_select}–${max_select}`}`;
  }
  return max_select > 1 ? `Opsional, maks ${max_select}` : 'Opsional';
}

/** The options of the group after a tap on one of them. */
export function toggleOption(
  group: ModifierGroupWithOptions,
  chosen: readonly string[],
  optionId: string,
): readonly string[] {
  // Comes before the checks on the maximum, so a chosen option can be taken back even in a full or
  // single-choice group.
  if (chosen.includes(optionId)) return chosen.filter((id) => id !== optionId);
  if (group.max_select === 1) return [optionId];
  return chosen.length < group.max_select ? [...chosen, optionId] : chosen;
}

/** Why the choice can't be taken yet, or nothing. */
export function modifierRefusal(
  groups: readonly ModifierGroupWithOptions[],
  chosen: Readonly<Record<string, readonly string[]>>,
): string | null {
  for (const group of groups) {
    const count = chosen[group.id]?.length ?? 0;
    // A required group with a minimum of 0 still needs one option.
    if (group.is_required === 1 && count < Math.max(1, group.min_select)) return `Wajib pilih ${group.name}`;
    if (count > group.max_select) return `${group.name}: maks ${group.max_select} pilihan`;
    // An optional group may stay empty, but once begun it must reach its minimum: with 2 to 3
    // allowed, 0 passes and 1 is refused.
    if (count > 0 && count < group.min_select) return `${group.name}: minimal ${group.min_select}`;
  }
  return null;
}

/**
 * Entries follow the order of the groups, then that of the taps. It doesn't check the limits
 * itself.
 */
export function chosenModifiers(
  groups: readonly ModifierGroupWithOptions[],
  chosen: Readonly<Record<string, readonly string[]>>,
): ChosenModifier[] {
  return groups.flatMap((group) =>
    (chosen[group.id] ?? []).flatMap((id) => {
      const option = group.options.find((candidate) => candidate.id === id);
      // An id that its group no longer lists is dropped without an error.
      if (!option) return [];
      return [{ modifier_id: group.id, option_id: id, option_name: option.name, price: option.price }];
    }),
  );
}
