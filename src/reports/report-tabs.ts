/*
 * Ties each report tab to one permission and decides which tab a user gets to see.
 * canOpenReportTab looks the permission up and leaves the verdict to holdsPermission;
 * pickAllowedTab then settles on one tab out of a list that has already been narrowed down.
 */
import {
  holdsPermission,
  type HeldFlags,
  type PermissionFlag,
  type RightsHolder,
} from '@/lib/people/hak-akses';

/**
 * The permission table is a Record over this union, so a new tab doesn't compile until it has a
 * permission there.
 */
export type ReportTab =
  | 'sales'
  | 'profit'
  | 'neraca'
  | 'price_level'
  | 'tax'
  | 'service'
  | 'shift'
  | 'promo'
  | 'expense'
  | 'consumption'
  | 'tips'
  | 'waste'
  | 'purchase'
  | 'ledger'
  | 'points'
  | 'kitchen'
  | 'transfer'
  | 'audit';

/** What opens each report; the owner sees all. */
export const REPORT_TAB_PERMISSIONS: Readonly<Record<ReportTab, PermissionFlag>> = {
  sales: 'can_view_sales_report',
  profit: 'can_view_profit_report',
  neraca: 'can_view_profit_report',
  price_level: 'can_view_sales_report',
  tax: 'can_view_sales_report',
  service: 'can_view_sales_report',
  shift: 'can_view_sales_report',
  promo: 'can_view_sales_report',
  expense: 'can_view_profit_report',
  consumption: 'can_view_profit_report',
  tips: 'can_view_profit_report',
  waste: 'can_view_profit_report',
  purchase: 'can_view_profit_report',
  ledger: 'can_view_profit_report',
  points: 'can_view_sales_report',
  kitchen: 'can_view_sales_report',
  transfer: 'can_view_profit_report',
  audit: 'can_view_audit_log',
};

export function canOpenReportTab(tab: ReportTab, user: RightsHolder | null, flags: HeldFlags): boolean {
  return holdsPermission(user, flags, REPORT_TAB_PERMISSIONS[tab]);
}

/** The wanted one where it may be seen, else the first that may. */
export function pickAllowedTab<Tab extends string>(wanted: Tab, allowed: readonly Tab[]): Tab | undefined {
  // The order of the list decides the fallback, and an empty list gives undefined, which callers
  // have to handle.
  return allowed.includes(wanted) ? wanted : allowed[0];
}
