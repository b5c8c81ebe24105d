import { lazy, useState, type ComponentType } from 'react';
import { quietMoment } from '@/lib/quiet-moment';
import type { ScreenId } from '@/lib/shell/screens';

type FetchedScreen = ComponentType & { fetch: () => Promise<unknown> };

export const loginScreen = page(() => import('@/pages/masuk/LoginPage'), 'LoginPage');

/** What each screen of `lib/shell/screens` shows. */
export const PAGES: Record<ScreenId, FetchedScreen> = {
  home: page(() => import('@/pages/HomePage'), 'HomePage'),
  allMenus: page(() => import('@/pages/AllMenuPage'), 'AllMenuPage'),
  login: loginScreen,
  connectTablet: page(() => import('@/pages/masuk/connect/ConnectTabletPage'), 'ConnectTabletPage'),
  defaultCredentials: page(() => import('@/pages/masuk/DefaultCredentialsPage'), 'DefaultCredentialsPage'),
  cashier: page(() => import('@/pages/kasir/counter/CashierPage'), 'CashierPage'),
  checkout: page(() => import('@/pages/kasir/checkout/CheckoutPage'), 'CheckoutPage'),
  kitchen: page(() => import('@/pages/kasir/dapur/KDSPage'), 'KDSPage'),
  kitchenQueue: page(() => import('@/pages/kasir/dapur/KitchenQueuePage'), 'KitchenQueuePage'),
  openBills: page(() => import('@/pages/kasir/open-bill/OpenBillPage'), 'OpenBillPage'),
  floorPlan: page(() => import('@/pages/kasir/floor/TablesPage'), 'TablesPage'),
  arena: page(() => import('@/pages/kasir/arena/ArenaBoardPage'), 'ArenaBoardPage'),
  carWash: page(() => import('@/pages/kasir/cuci/CarWashQueuePage'), 'CarWashQueuePage'),
  businessDashboard: page(() => import('@/pages/BusinessDashboardPage'), 'BusinessDashboardPage'),
  cashierReservations: page(
    () => import('@/pages/kasir/reservations/CashierReservationsPage'),
    'CashierReservationsPage',
  ),
  allReservations: page(
    () => import('@/pages/admin/reservations/AdminReservationsPage'),
    'AdminReservationsPage',
  ),
  orderHistory: page(() => import('@/pages/kasir/history/OrderHistoryPage'), 'OrderHistoryPage'),
  shift: page(() => import('@/pages/shift/ShiftHubPage'), 'ShiftHubPage'),
  openShift: page(() => import('@/pages/shift/OpenShiftPage'), 'OpenShiftPage'),
  closeShift: page(() => import('@/pages/shift/close/CloseShiftPage'), 'CloseShiftPage'),
  cashMovements: page(() => import('@/pages/shift/cash/CashMovementPage'), 'CashMovementPage'),
  shiftSummary: page(() => import('@/pages/shift/summary/ShiftSummaryPage'), 'ShiftSummaryPage'),
  products: page(() => import('@/pages/admin/menu/MenuManagementPage'), 'MenuManagementPage'),
  priceLevels: page(() => import('@/pages/admin/price-levels/PriceLevelListPage'), 'PriceLevelListPage'),
  priceLevel: page(() => import('@/pages/admin/price-levels/PriceLevelDetailPage'), 'PriceLevelDetailPage'),
  promotions: page(() => import('@/pages/admin/promo/PromoAdminPage'), 'PromoAdminPage'),
  stock: page(() => import('@/pages/admin/inventory/InventoryPage'), 'InventoryPage'),
  stockPostings: page(() => import('@/pages/admin/inventory/PendingPostingsPage'), 'PendingPostingsPage'),
  newPurchase: page(() => import('@/pages/admin/inventory/PurchaseFormPage'), 'PurchaseFormPage'),
  production: page(() => import('@/pages/admin/production/ProductionPage'), 'ProductionPage'),
  outlets: page(() => import('@/pages/admin/outlets/OutletsPage'), 'OutletsPage'),
  dashboard: page(() => import('@/pages/admin/dashboard/DashboardPage'), 'DashboardPage'),
  reports: page(() => import('@/pages/admin/reports/ReportsPage'), 'ReportsPage'),
  advancedReports: page(
    () => import('@/pages/admin/reports-advanced/AdvancedReportsPage'),
    'AdvancedReportsPage',
  ),
  expenses: page(() => import('@/pages/admin/expenses/ExpensesPage'), 'ExpensesPage'),
  debts: page(() => import('@/pages/admin/debts/ReceivablesPayablesPage'), 'ReceivablesPayablesPage'),
  auditLog: page(() => import('@/pages/admin/AuditLogPage'), 'AuditLogPage'),
  customers: page(() => import('@/pages/admin/customers/CustomersPage'), 'CustomersPage'),
  members: page(() => import('@/pages/admin/loyalty/MemberListPage'), 'MemberListPage'),
  loyaltySettings: page(() => import('@/pages/admin/loyalty/LoyaltySettingsPage'), 'LoyaltySettingsPage'),
  staff: page(() => import('@/pages/admin/StaffListPage'), 'StaffListPage'),
  staffMember: page(() => import('@/pages/admin/StaffListPage'), 'StaffListPage'),
  attendance: page(() => import('@/pages/admin/AttendancePage'), 'AttendancePage'),
  deliveryPartners: page(() => import('@/pages/admin/partners/DeliveryPartnersPage'), 'DeliveryPartnersPage'),
  outletSettings: page(() => import('@/pages/admin/OutletSettingsPage'), 'OutletSettingsPage'),
  businessFeatures: page(() => import('@/pages/admin/BusinessFeaturesPage'), 'BusinessFeaturesPage'),
  deviceSettings: page(() => import('@/pages/settings/DeviceSettingsPage'), 'DeviceSettingsPage'),
  tables: page(() => import('@/pages/admin/tables/TablesAdminPage'), 'TablesAdminPage'),
  arenaSettings: page(() => import('@/pages/admin/arena/ArenaSettingsPage'), 'ArenaSettingsPage'),
  masterData: page(() => import('@/pages/admin/master-data/MasterDataPage'), 'MasterDataPage'),
  printers: page(() => import('@/pages/settings/printers/PrinterSettingsPage'), 'PrinterSettingsPage'),
  receiptLook: page(
    () => import('@/pages/settings/receipt-branding/ReceiptBrandingPage'),
    'ReceiptBrandingPage',
  ),
  connection: page(() => import('@/pages/settings/connection/ConnectionSyncPage'), 'ConnectionSyncPage'),
  backup: page(() => import('@/pages/admin/backup/BackupRestorePage'), 'BackupRestorePage'),
  account: page(() => import('@/pages/settings/AccountPage'), 'AccountPage'),
  about: page(() => import('@/pages/settings/AboutUpdatePage'), 'AboutUpdatePage'),
};

/** Fetches every screen in quiet moments, so that each then opens at once. */
export async function fetchScreens(): Promise<void> {
  for (const screen of Object.values(PAGES)) {
    await quietMoment();
    // One that fails is fetched again, and told about, when it is opened.
    await screen.fetch().catch(() => undefined);
  }
}

/** A screen in a file of its own, fetched when it is first opened, or before that with `fetch`. */
export function page<Name extends string>(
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
