import {
  allPromotionsQuery,
  allVouchersQuery,
  promoUsageQuery,
  promoItemsQuery,
} from '@/services/customers/promo.queries';
import {
  activePartnersQuery,
  allPartnersQuery,
  partnerCodTotalQuery,
  partnerPerformanceQuery,
} from '@/services/customers/delivery-partner.service';
import {
  loyaltyMembersQuery,
  loyaltyProgramQuery,
  loyaltyStatisticsQuery,
  loyaltyTiersQuery,
  memberHistoryQuery,
} from '@/services/customers/loyalty.queries';
import { allExpenseCategoriesQuery, expenseCategoriesQuery } from '@/services/cash/expense-categories';
import { expensesByCategoryQuery, expensesQuery } from '@/services/cash/expense.service';
import { drawerPurchaseLimitQuery } from '@/services/cash/drawer-purchase';
import { payablesQuery, payableTotalQuery } from '@/services/cash/payables';
import {
  receivablePaymentsQuery,
  receivablesQuery,
  receivableSummaryQuery,
} from '@/services/cash/receivables';
import {
  activeUsersQuery,
  cashMutationsQuery,
  drawerCountQuery,
  shiftSummaryQuery,
} from '@/services/cash/shift.queries';
import { shiftOrdersQuery } from '@/services/order/open-orders.queries';
import { QueryClient } from '@tanstack/react-query';
import { expect, onTestFinished, test } from 'vitest';
import { unsentMoneyQuery } from '@/sync/push/pending-money';
import { recentSyncLogQuery } from '@/sync/sync-log';
import { stuckDataQuery } from '@/sync/stuck-data.queries';
import { syncStatusQuery, unfinishedRunQuery } from '@/sync/sync-status';
import { deviceDataQuery, deviceStatusQuery } from '@/services/device/connection.queries';
import { openTestDatabase, tablesReadBy } from '#test/database';
import { todayWib } from '@/lib/time';
import {
  attendanceListQuery,
  attendanceSummaryQuery,
  openAttendanceQuery,
} from '@/services/accounts/absensi.queries';
import { auditPageQuery, auditUsersQuery, historyPerShiftQuery } from '@/services/accounts/audit-log.queries';
import {
  actorProofQuery,
  ownPinProofQuery,
  securityQuestionQuery,
} from '@/services/accounts/kredensial.queries';
import { serverConnectedQuery, staffDetailQuery, staffListQuery } from '@/services/accounts/staff.queries';
import { leftoverCashQuery, openDrawersQuery } from '@/services/cash/shift.queries';
import { openOrdersQuery } from '@/services/order/open-orders.queries';
import { guestBillIdQuery, guestCodeQuery } from '@/services/bills/guest-bill';
import { openBillsQuery, otherBillsQuery } from '@/services/bills/open-bills.queries';
import { payGateQuery } from '@/services/bills/pay-gate';
import { kitchenOrdersQuery } from '@/services/kitchen/kitchen-display';
import { kitchenQueueCountQuery, kitchenQueueQuery } from '@/services/kitchen/kitchen-queue';
import { replacementMenuQuery } from '@/services/kitchen/menu-change';
import { activeKitchensQuery } from '@/services/menu/kitchens';
import { customersQuery } from '@/services/customers/customer.queries';
import { activeTableCountQuery, diningTableQuery } from '@/services/floor/tables.service';
import { menuPhotosQuery } from '@/services/menu/menu-photos';
import { priceLevelsQuery } from '@/services/menu/price-level.service';
import {
  itemModifiersQuery,
  itemVariantsQuery,
  levelPricesQuery,
  menuCategoriesQuery,
  menuMetaQuery,
  sellableItemsQuery,
} from '@/services/menu/sale-menu.queries';
import { techniciansQuery } from '@/services/menu/technicians';
import { orderDetailQuery, orderHistoryQuery } from '@/services/order/order-history.queries';
import {
  activeOutletsQuery,
  allOutletsQuery,
  boundOutletQuery,
  mainOutletQuery,
} from '@/services/settings/outlets.service';
import { lowStockQuery } from '@/services/stock/low-stock';
import { allMaterialCategoriesQuery, allMaterialUnitsQuery } from '@/services/stock/material-lists';
import { materialCostsQuery } from '@/services/stock/material-cost';
import { allMaterialsQuery } from '@/services/stock/materials';
import { outstandingPostingsQuery } from '@/services/stock/postings';
import {
  batchItemsQuery,
  batchStatusQuery,
  productionsQuery,
  productionStatusesQuery,
  productionSummaryQuery,
} from '@/services/stock/production-history';
import { purchaseOrderQuery, purchaseOrdersQuery } from '@/services/stock/purchases';
import { materialStockQuery } from '@/services/stock/stock';
import { materialUsageQuery, stockMutationsQuery } from '@/services/stock/stock-history';
import { allSuppliersQuery, supplierPurchasesQuery } from '@/services/stock/suppliers';
import {
  stockTransfersQuery,
  transferItemsQuery,
  transferSummaryQuery,
} from '@/services/stock/transfer.service';
import { unitConversionsQuery } from '@/services/stock/unit-conversions';
import { cartOf, cashSale, openCounter, type Counter } from '#test/sale';
import * as background from '@/db/background';
import { tellTogether } from '@/db/background';
import { run, runBatch } from '@/db/database';
import { insertRow } from '@/db/statements';
import { saveOrder } from '@/services/order/save-paid';
import { activePaymentMethodsQuery } from '@/services/menu/master-data.service';
import { keepFresh } from './freshness';

/** Whoever adds a reader adds it here. */
const READERS = (counter: Counter, orderId: string, itemId: string) => {
  const { outlet, owner } = counter;
  const today = todayWib();
  return [
    activeKitchensQuery(outlet.id),
    activePartnersQuery(outlet.id),
    activePaymentMethodsQuery(outlet.id),
    activeTableCountQuery(outlet.id),
    actorProofQuery(owner, owner),
    attendanceListQuery(outlet.id, today, today),
    attendanceSummaryQuery(outlet.id, today, today),
    auditPageQuery({
      viewerId: owner,
      outletId: outlet.id,
      page: 0,
      fromIso: '2026-01-01',
      toIso: '2027-01-01',
    }),
    auditUsersQuery,
    customersQuery(outlet.id),
    deviceDataQuery(outlet.id),
    deviceStatusQuery,
    diningTableQuery('meja'),
    guestBillIdQuery(orderId),
    guestCodeQuery(orderId),
    historyPerShiftQuery(outlet.id),
    itemModifiersQuery(itemId),
    itemVariantsQuery(itemId),
    leftoverCashQuery(outlet.id),
    shiftSummaryQuery(counter.shiftId, true),
    drawerCountQuery(counter.shiftId),
    cashMutationsQuery(counter.shiftId),
    activeUsersQuery,
    shiftOrdersQuery(outlet.id, counter.shiftId),
    expenseCategoriesQuery(outlet.id),
    allExpenseCategoriesQuery(outlet.id),
    expensesQuery(outlet.id, today, today),
    expensesByCategoryQuery(outlet.id, today, today),
    drawerPurchaseLimitQuery,
    receivablesQuery(outlet.id, 'open'),
    receivableSummaryQuery(outlet.id, today),
    receivablePaymentsQuery('bon'),
    payablesQuery,
    payableTotalQuery,
    kitchenOrdersQuery(outlet.id, null),
    kitchenQueueCountQuery(outlet.id),
    kitchenQueueQuery(outlet.id),
    levelPricesQuery(counter.levelId),
    lowStockQuery(outlet.id),
    allMaterialsQuery,
    allMaterialUnitsQuery,
    allMaterialCategoriesQuery,
    materialStockQuery(outlet.id),
    stockMutationsQuery({ outletId: outlet.id }),
    materialUsageQuery(today, today),
    outstandingPostingsQuery(outlet.id),
    purchaseOrdersQuery({}),
    purchaseOrderQuery('beli'),
    activeOutletsQuery,
    allOutletsQuery,
    mainOutletQuery,
    boundOutletQuery,
    stockTransfersQuery(today, today),
    transferSummaryQuery(today, today),
    transferItemsQuery('kirim'),
    materialCostsQuery(outlet.id),
    unitConversionsQuery,
    productionsQuery(outlet.id, today, today),
    productionSummaryQuery(outlet.id, today, today),
    productionStatusesQuery(outlet.id, today, today),
    batchStatusQuery('batch'),
    batchItemsQuery('batch'),
    allSuppliersQuery,
    supplierPurchasesQuery('supplier'),
    loyaltyProgramQuery(outlet.id),
    loyaltyTiersQuery(outlet.id),
    loyaltyStatisticsQuery(outlet.id),
    loyaltyMembersQuery(outlet.id, '', ''),
    memberHistoryQuery('member'),
    allPromotionsQuery,
    allVouchersQuery,
    promoUsageQuery(today, today),
    allPartnersQuery(outlet.id),
    partnerPerformanceQuery(outlet.id, today, today),
    partnerCodTotalQuery(outlet.id),
    menuCategoriesQuery,
    menuMetaQuery,
    menuPhotosQuery,
    openAttendanceQuery(outlet.id, owner),
    openBillsQuery(outlet.id),
    openDrawersQuery(outlet.id),
    openOrdersQuery(outlet.id),
    orderDetailQuery(orderId),
    otherBillsQuery(orderId),
    payGateQuery(orderId),
    orderHistoryQuery({
      outletId: outlet.id,
      from: today,
      to: today,
      status: '',
      search: 'a',
      ownerId: owner,
    }),
    ownPinProofQuery(owner),
    priceLevelsQuery(outlet.id),
    replacementMenuQuery,
    promoItemsQuery,
    securityQuestionQuery(owner),
    sellableItemsQuery,
    serverConnectedQuery,
    staffDetailQuery(owner),
    staffListQuery(outlet.id, true),
    recentSyncLogQuery,
    stuckDataQuery(outlet.id),
    syncStatusQuery(outlet.id),
    techniciansQuery(),
    unfinishedRunQuery,
    unsentMoneyQuery(outlet.id),
  ] as { queryKey: readonly unknown[]; queryFn?: unknown; meta?: { reads?: readonly string[] } }[];
};

test('every reader names the tables that it looks into', async () => {
  await openTestDatabase({ sample: true });
  const counter = await openCounter();
  const items = await cartOf(1);
  const { orderId } = await saveOrder(cashSale(counter, items));
  const material = { id: 'beras', name: 'Beras', unit: 'kg' };
  const batch = { id: 'batch', outlet_id: counter.outlet.id, output_material_id: 'beras', output_qty: 1 };
  await runBatch([
    insertRow('inventory_materials', material),
    insertRow('productions', { ...batch, production_date: todayWib() }),
  ]);
  const unnamed: Record<string, string[]> = {};
  for (const { queryKey, queryFn, meta } of READERS(counter, orderId, items[0]!.menu_item_id)) {
    const read = await tablesReadBy(queryFn as () => Promise<unknown>);
    const missing = [...read].filter((table) => !meta?.reads?.includes(table));
    if (missing.length > 0) unnamed[String(queryKey[0])] = missing;
  }
  expect(unnamed).toEqual({});
});

test('a reader reads anew once its table was written, and not for other tables', async () => {
  await openTestDatabase({ sample: true });
  const cache = new QueryClient();
  onTestFinished(keepFresh(cache));
  await cache.fetchQuery(menuCategoriesQuery);
  const isStale = () => cache.getQueryState(menuCategoriesQuery.queryKey)?.isInvalidated;
  await run("UPDATE customers SET name = ''");
  expect(isStale()).toBe(false);
  await tellTogether(async () => {
    await background.run("UPDATE menu_categories SET name = 'Minuman dingin'");
    expect(isStale()).toBe(false);
  });
  expect(isStale()).toBe(true);
});
