/*
 * Words a modifier group's selection rule: is_required 1 with 1 and 3 gives 'Wajib · min 1 max 3'.
 */
import type { ModifierGroup } from '@/services/menu/modifiers';

type Rule = Pick<ModifierGroup, 'is_required' | 'min_select' | 'max_select'>;

export function modifierRuleText({ is_required, min_select, max_select }: Rule): string {
  return `${is_required === 1 ? 'Wajib' : 'Opsional'} · min ${min_select} max ${max_select}`;
}
