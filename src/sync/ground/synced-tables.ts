import { factsOf, type TablesWith } from '@/db/tables';

/** Master data whose changes wait, at the server, for the owner to decide, in the order in which it is sent. */
export const PROPOSAL_TABLES = [
  'menu_categories',
  'menu_items',
  'modifiers',
  'modifier_options',
  'item_variants',
  'price_levels',
  'price_level_prices',
  'promotions',
  'vouchers',
  'inventory_materials',
  'kitchens',
  'loyalty_programs',
  'loyalty_tiers',
  'suppliers',
  'payment_methods',
  'cash_denominations',
  'delivery_partners',
  'expense_categories',
  'material_units',
  'material_categories',
  'item_recipes',
  'users',
  'user_permissions',
] as const satisfies readonly TablesWith<{ sent: 'proposal' }>[];

export function isProposalTable(table: string): boolean {
  return factsOf(table).sent === 'proposal';
}

/** The column that the central server knows a pushed row by. */
export function keyColumnOf(table: string): 'id' | 'user_id' {
  return table === 'user_permissions' ? 'user_id' : 'id';
}
