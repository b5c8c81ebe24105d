import { pathOf } from '@/lib/shell/screens';

export const DASHBOARD_START = '/app';

const LONGEST_PATH = 300;
const LONGEST_ENCODED = 500;

/** Whether the text names a page of the dashboard, and nothing that could lead elsewhere. */
export function validDashboardPath(path: unknown): path is string {
  if (typeof path !== 'string' || path.length > LONGEST_PATH) return false;
  if (!/^\/app(?:[/?]|$)/.test(path) || !/^[\x21-\x7e]*$/.test(path)) return false;
  if (/[\\#]|\/\/|%2f|%5c/i.test(path)) return false;
  const place = path.split('?')[0]!;
  if (/%2e/i.test(place) || place.split('/').some((part) => part === '.' || part === '..')) return false;
  return encodeURIComponent(path).length <= LONGEST_ENCODED;
}

/** For the app's own address, where less is possible. */
export function dashboardRoutePath(path: string | null | undefined): string {
  return path && /^\/app(?:\/[a-z0-9-]+)*$/.test(path) ? path : DASHBOARD_START;
}

/** The screen of the app that opens this page of the dashboard. */
export function dashboardOpenerRoute(path: string): string {
  return `${pathOf('businessDashboard')}?ke=${encodeURIComponent(dashboardRoutePath(path))}`;
}

/** The ticket stands behind the hash, so that it is never part of what is asked of a server. */
export function dashboardLoginUrl(base: string, ticket: string, path: string): string {
  const target = validDashboardPath(path) ? path : DASHBOARD_START;
  const origin = base.replace(/\/+$/, '');
  return `${origin}/login#tiket=${encodeURIComponent(ticket)}&ke=${encodeURIComponent(target)}`;
}

/** The page that a loaded address of the dashboard shows, null where it shows none. */
export function pathOfLoadedPage(address: URL): string | null {
  const path =
    address.pathname === '/login'
      ? new URLSearchParams(address.hash.slice(1)).get('ke')
      : address.pathname + address.search;
  return validDashboardPath(path) ? path : null;
}
