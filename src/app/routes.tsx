import { lazy, useState, type ComponentType, type ReactNode } from 'react';
import { Navigate } from 'react-router';
import { NotBuiltYet } from '@/components/NotBuiltYet';
import { ShiftGate } from '@/components/ShiftGate';
import type { RoleMenu } from '@/lib/shell/menu-model';
import { useAuthStore } from '@/stores/auth.store';
import { ConnectGate, FeatureGate, MenuGate, ProtectedRoute, type ProtectedOptions } from './guards';

type Guard = (screen: ReactNode) => ReactNode;

export interface ScreenRoute {
  path: string;
  /** From the outermost inwards; each asks only when the ones before it let the user pass. */
  guards: Guard[];
  /** What the user sees; the name of a screen that isn't there yet. */
  screen: ComponentType | string;
}

const signedIn =
  (options: ProtectedOptions = {}): Guard =>
  (screen) => <ProtectedRoute {...options}>{screen}</ProtectedRoute>;
const menu =
  (boleh: (menu: RoleMenu) => boolean): Guard =>
  (screen) => <MenuGate boleh={boleh}>{screen}</MenuGate>;
const feature =
  (key: 'promo' | 'reservation' | 'kitchen' | 'priceLevel', fallbackTo?: string): Guard =>
  (screen) => (
    <FeatureGate feature={key} fallbackTo={fallbackTo}>
      {screen}
    </FeatureGate>
  );
const openShift: Guard = (screen) => <ShiftGate>{screen}</ShiftGate>;

const toConnect: Guard = (panel) => <ConnectGate>{panel}</ConnectGate>;

const superiors = ['owner', 'manager'] as const;
const tillRoles = ['owner', 'manager', 'cashier'] as const;

type FetchedScreen = ComponentType & { fetch: () => Promise<unknown> };

/** A screen in a file of its own, fetched when it is first opened, or before that with `fetch`. */
function page<Name extends string>(
  load: () => Promise<Record<Name, ComponentType>>,
  name: Name,
): FetchedScreen {
  let fetched: ComponentType | undefined;
  const fetch = async () => {
    fetched = (await load())[name] as ComponentType;
    return { default: fetched };
  };
  const awaitScreen = () =>
    lazy(() =>
      fetch().catch((error: unknown) => {
        // React keeps a failure for good. Once it is shown, the next visit asks again.
        setTimeout(() => (Awaited = awaitScreen()), 500);
        throw error;
      }),
    );
  let Awaited = awaitScreen();
  // React hides what it once had to await for 300 ms, even if the file was already here.
  const Page = () => {
    const [Screen] = useState(() => fetched ?? Awaited);
    return <Screen />;
  };
  return Object.assign(Page, { fetch });
}

export const loginScreen = page(() => import('@/pages/masuk/LoginPage'), 'LoginPage');

const redirect = (to: string) => () => <Navigate to={to} replace />;

export const screenRoutes: ScreenRoute[] = [
  {
    path: '/activate',
    guards: [toConnect],
    screen: page(() => import('@/pages/masuk/connect/ConnectTabletPage'), 'ConnectTabletPage'),
  },
  { path: '/login', guards: [], screen: loginScreen },
  {
    path: '/ganti-kredensial',
    guards: [],
    screen: page(() => import('@/pages/masuk/DefaultCredentialsPage'), 'DefaultCredentialsPage'),
  },

  {
    path: '/pos',
    guards: [signedIn(), openShift],
    screen: page(() => import('@/pages/kasir/counter/CashierPage'), 'CashierPage'),
  },
  {
    path: '/pos/checkout',
    guards: [signedIn({ permission: 'can_settle_payment' }), openShift],
    screen: page(() => import('@/pages/kasir/checkout/CheckoutPage'), 'CheckoutPage'),
  },
  {
    path: '/kasir/history',
    guards: [signedIn(), menu((m) => m.riwayat)],
    screen: page(() => import('@/pages/kasir/history/OrderHistoryPage'), 'OrderHistoryPage'),
  },
  { path: '/kasir/tables', guards: [signedIn(), openShift], screen: 'Denah Meja' },
  { path: '/kasir/arena', guards: [signedIn(), menu((m) => m.pos)], screen: 'Layar Arena' },
  { path: '/kasir/cuci', guards: [signedIn(), menu((m) => m.cuci)], screen: 'Car Wash' },
  {
    path: '/kasir/reservations',
    guards: [signedIn(), menu((m) => m.reservasi), feature('reservation', '/pos')],
    screen: 'Reservasi',
  },
  {
    path: '/kasir/kds',
    guards: [signedIn(), feature('kitchen', '/pos')],
    screen: page(() => import('@/pages/kasir/dapur/KDSPage'), 'KDSPage'),
  },
  {
    path: '/kasir/open-bill',
    guards: [signedIn(), menu((m) => m.pos)],
    screen: page(() => import('@/pages/kasir/open-bill/OpenBillPage'), 'OpenBillPage'),
  },
  {
    path: '/kasir/antrean',
    guards: [signedIn(), menu((m) => m.pos && m.antrean)],
    screen: page(() => import('@/pages/kasir/dapur/KitchenQueuePage'), 'KitchenQueuePage'),
  },

  {
    path: '/shift',
    guards: [signedIn(), menu((m) => m.shift)],
    screen: page(() => import('@/pages/shift/ShiftHubPage'), 'ShiftHubPage'),
  },
  {
    path: '/shift/open',
    guards: [signedIn(), menu((m) => m.shift)],
    screen: page(() => import('@/pages/shift/OpenShiftPage'), 'OpenShiftPage'),
  },
  {
    path: '/shift/close',
    guards: [signedIn(), menu((m) => m.shift)],
    screen: page(() => import('@/pages/shift/close/CloseShiftPage'), 'CloseShiftPage'),
  },
  {
    path: '/shift/cash',
    guards: [signedIn(), menu((m) => m.shift)],
    screen: page(() => import('@/pages/shift/cash/CashMovementPage'), 'CashMovementPage'),
  },
  {
    path: '/shift/summary/:shiftId',
    guards: [signedIn(), menu((m) => m.shift || m.laporan)],
    screen: page(() => import('@/pages/shift/summary/ShiftSummaryPage'), 'ShiftSummaryPage'),
  },

  {
    path: '/beranda',
    guards: [signedIn(), menu((m) => !m.stasiunDapur)],
    screen: page(() => import('@/pages/HomePage'), 'HomePage'),
  },
  {
    path: '/semua-menu',
    guards: [signedIn()],
    screen: page(() => import('@/pages/AllMenuPage'), 'AllMenuPage'),
  },
  {
    path: '/kelola-usaha',
    guards: [signedIn({ roles: superiors }), menu((m) => m.dashboard)],
    screen: page(() => import('@/pages/BusinessDashboardPage'), 'BusinessDashboardPage'),
  },

  {
    path: '/settings/tentang',
    guards: [],
    screen: page(() => import('@/pages/settings/AboutUpdatePage'), 'AboutUpdatePage'),
  },
  {
    path: '/settings/account',
    guards: [signedIn()],
    screen: page(() => import('@/pages/settings/AccountPage'), 'AccountPage'),
  },
  {
    path: '/settings/connection',
    guards: [signedIn({ roles: superiors })],
    screen: page(() => import('@/pages/settings/connection/ConnectionSyncPage'), 'ConnectionSyncPage'),
  },
  {
    path: '/settings/printers',
    guards: [signedIn({ permission: 'can_access_outlet_settings' })],
    screen: page(() => import('@/pages/settings/printers/PrinterSettingsPage'), 'PrinterSettingsPage'),
  },
  {
    path: '/settings/receipt-branding',
    guards: [signedIn({ permission: 'can_access_outlet_settings' })],
    screen: page(
      () => import('@/pages/settings/receipt-branding/ReceiptBrandingPage'),
      'ReceiptBrandingPage',
    ),
  },

  {
    path: '/admin/outlet-settings',
    guards: [signedIn({ roles: ['owner'], fallbackTo: '/admin/dashboard' })],
    screen: page(() => import('@/pages/admin/OutletSettingsPage'), 'OutletSettingsPage'),
  },
  {
    path: '/admin/business-features',
    guards: [signedIn({ roles: ['owner'], fallbackTo: '/admin/dashboard' })],
    screen: page(() => import('@/pages/admin/BusinessFeaturesPage'), 'BusinessFeaturesPage'),
  },
  {
    path: '/admin/operational-mode',
    guards: [signedIn({ roles: ['owner'], fallbackTo: '/admin/dashboard' })],
    screen: page(() => import('@/pages/settings/DeviceSettingsPage'), 'DeviceSettingsPage'),
  },
  {
    path: '/admin/arena-pengaturan',
    guards: [signedIn({ roles: ['owner'], fallbackTo: '/kasir/arena' })],
    screen: 'Pengaturan Arena',
  },
  {
    path: '/admin/audit-log',
    guards: [signedIn({ permission: 'can_view_audit_log' })],
    screen: page(() => import('@/pages/admin/AuditLogPage'), 'AuditLogPage'),
  },
  {
    path: '/admin/staff',
    guards: [signedIn({ permission: 'can_manage_staff' })],
    screen: page(() => import('@/pages/admin/StaffListPage'), 'StaffListPage'),
  },
  {
    path: '/admin/staff/:id',
    guards: [signedIn({ permission: 'can_manage_staff' })],
    screen: page(() => import('@/pages/admin/StaffDetailPage'), 'StaffDetailPage'),
  },
  {
    path: '/admin/attendance',
    guards: [signedIn()],
    screen: page(() => import('@/pages/admin/AttendancePage'), 'AttendancePage'),
  },

  {
    path: '/admin/promo',
    guards: [signedIn({ permission: 'can_manage_promo' }), feature('promo')],
    screen: page(() => import('@/pages/admin/promo/PromoAdminPage'), 'PromoAdminPage'),
  },
  {
    path: '/admin/reservations',
    guards: [
      signedIn({ roles: superiors, permission: 'can_view_sales_report', fallbackTo: '/kasir/reservations' }),
      feature('reservation'),
    ],
    screen: 'Reservasi',
  },
  {
    path: '/admin/menu',
    guards: [signedIn({ permission: 'can_add_edit_menu' })],
    screen: page(() => import('@/pages/admin/menu/MenuManagementPage'), 'MenuManagementPage'),
  },
  {
    path: '/admin/price-levels',
    guards: [signedIn({ permission: 'can_add_edit_menu' }), feature('priceLevel')],
    screen: page(() => import('@/pages/admin/price-levels/PriceLevelListPage'), 'PriceLevelListPage'),
  },
  {
    path: '/admin/price-levels/:id',
    guards: [signedIn({ permission: 'can_add_edit_menu' }), feature('priceLevel')],
    screen: page(() => import('@/pages/admin/price-levels/PriceLevelDetailPage'), 'PriceLevelDetailPage'),
  },
  {
    path: '/admin/outlets',
    guards: [signedIn({ permission: 'can_access_outlet_settings' })],
    screen: page(() => import('@/pages/admin/outlets/OutletsPage'), 'OutletsPage'),
  },
  {
    path: '/admin/master-data',
    guards: [signedIn({ permission: 'can_access_outlet_settings' })],
    screen: page(() => import('@/pages/admin/master-data/MasterDataPage'), 'MasterDataPage'),
  },
  {
    path: '/admin/tables',
    guards: [signedIn({ permission: 'can_access_outlet_settings' })],
    screen: 'Kelola Meja',
  },
  {
    path: '/admin/inventory',
    guards: [signedIn({ permission: 'can_input_stock_mutation' })],
    screen: page(() => import('@/pages/admin/inventory/InventoryPage'), 'InventoryPage'),
  },
  {
    path: '/admin/inventory/postings',
    guards: [signedIn({ permission: 'can_input_stock_mutation' })],
    screen: page(() => import('@/pages/admin/inventory/PendingPostingsPage'), 'PendingPostingsPage'),
  },
  {
    path: '/admin/inventory/purchase/new',
    guards: [signedIn({ permission: 'can_input_purchase' })],
    screen: page(() => import('@/pages/admin/inventory/PurchaseFormPage'), 'PurchaseFormPage'),
  },
  {
    path: '/admin/production',
    guards: [signedIn({ permission: 'can_input_stock_mutation' }), menu((m) => m.produksi)],
    screen: page(() => import('@/pages/admin/production/ProductionPage'), 'ProductionPage'),
  },
  {
    path: '/admin/customers',
    guards: [signedIn({ roles: tillRoles })],
    screen: page(() => import('@/pages/admin/customers/CustomersPage'), 'CustomersPage'),
  },
  {
    path: '/admin/receivables',
    guards: [signedIn({ roles: tillRoles })],
    screen: page(() => import('@/pages/admin/debts/ReceivablesPayablesPage'), 'ReceivablesPayablesPage'),
  },
  {
    path: '/admin/delivery-partners',
    guards: [signedIn({ roles: superiors, fallbackTo: '/admin/dashboard' })],
    screen: page(() => import('@/pages/admin/partners/DeliveryPartnersPage'), 'DeliveryPartnersPage'),
  },
  {
    path: '/admin/loyalty/settings',
    guards: [signedIn({ roles: superiors, fallbackTo: '/admin/dashboard' })],
    screen: page(() => import('@/pages/admin/loyalty/LoyaltySettingsPage'), 'LoyaltySettingsPage'),
  },
  {
    path: '/admin/loyalty/members',
    guards: [signedIn({ roles: superiors, fallbackTo: '/admin/dashboard' })],
    screen: page(() => import('@/pages/admin/loyalty/MemberListPage'), 'MemberListPage'),
  },
  {
    path: '/admin/expenses',
    guards: [
      signedIn({ roles: superiors, permission: 'can_view_profit_report', fallbackTo: '/admin/dashboard' }),
    ],
    screen: page(() => import('@/pages/admin/expenses/ExpensesPage'), 'ExpensesPage'),
  },
  {
    path: '/admin/backup',
    guards: [signedIn({ permission: 'can_access_outlet_settings' })],
    screen: page(() => import('@/pages/admin/backup/BackupRestorePage'), 'BackupRestorePage'),
  },
  { path: '/admin/dashboard', guards: [signedIn({ roles: superiors })], screen: 'Dashboard' },
  {
    path: '/admin/reports',
    guards: [signedIn({ permission: 'can_view_sales_report' })],
    screen: 'Laporan',
  },
  {
    path: '/admin/reports-advanced',
    guards: [signedIn({ roles: superiors, permission: 'can_view_sales_report' })],
    screen: 'Laporan Lanjutan',
  },
  { path: '/admin/reports/shift', guards: [], screen: redirect('/admin/reports?tab=shift') },

  ...(import.meta.env.DEV
    ? [{ path: '/dev/kit', guards: [], screen: page(() => import('@/pages/dev/KitPage'), 'KitPage') }]
    : []),
  { path: '*', guards: [], screen: WayIn },
];

/** Fetches every screen in quiet moments, so that each then opens at once. */
export async function fetchScreens(): Promise<void> {
  for (const { screen } of screenRoutes) {
    if (typeof screen === 'string' || !('fetch' in screen)) continue;
    await quietMoment();
    // One that fails is fetched again, and told about, when it is opened.
    await (screen as FetchedScreen).fetch().catch(() => undefined);
  }
}

/** Not every browser tells of its quiet moments. */
function quietMoment(): Promise<unknown> {
  return new Promise((resolve) =>
    'requestIdleCallback' in globalThis
      ? requestIdleCallback(resolve, { timeout: 2000 })
      : setTimeout(resolve, 100),
  );
}

export function guardedScreen({ guards, screen: Screen }: ScreenRoute): ReactNode {
  const shown = typeof Screen === 'string' ? <NotBuiltYet name={Screen} /> : <Screen />;
  return guards.reduceRight<ReactNode>((inner, guard) => guard(inner), shown);
}

function WayIn() {
  const signedInUser = useAuthStore((state) => state.currentUser);
  return <Navigate to={signedInUser ? '/beranda' : '/login'} replace />;
}
