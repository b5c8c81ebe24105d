/** The app's own modules as a tablet runs them, for a simulated cashier to work with. */
export { followCommits } from '@/app/after-commit';
export * from '@/arena/car-wash';
export { enqueueArenaCoupons } from '@/arena/coupons';
export * from '@/arena/games';
export { fetchArenaMap } from '@/arena/hall';
export * from '@/arena/play-game';
export { IdempotencyKeys } from '@/arena/request-keys';
export { getFirst, initDatabase, query, run, runBatch } from '@/db/database';
export { seedSampleData } from '@/db/sample-data';
export { onUnsentChange } from '@/db/written-tables';
export { onCommitted } from '@/lib/committed';
export { calculateOrderTotals } from '@/lib/money/order-totals';
export { PerluPersetujuan } from '@/lib/people/approval';
export { todayWib } from '@/lib/time';
export { newId } from '@/lib/uuid';
export { files } from '@/platform/files';
export { setSqliteHost } from '@/platform/sqlite';
export { buildReceiptText } from '@/printing/receipt-text';
export { clockIn, clockOut, findOpenAttendance } from '@/services/accounts/absensi.service';
export { gabungKeBillArena, periksaGabungKeArena } from '@/services/bills/arena-bills';
export { askBeforePayment } from '@/services/bills/ask-before-payment';
export { changedSinceOpened } from '@/services/bills/bill-news';
export { satukanTagihan } from '@/services/bills/bill-orders';
export { gabungBillSebagian, gabungBillSemua } from '@/services/bills/merge-bills';
export { daftarOpenBill } from '@/services/bills/open-bills';
export { readPayGate } from '@/services/bills/pay-gate';
export { bayarSebagian } from '@/services/bills/pay-part';
export { tolakBarang } from '@/services/bills/reject-item';
export { reloadBillFromCentral } from '@/services/bills/reload-bill';
export { saveBillFromCart } from '@/services/bills/save-bill';
export { pisahNotaTerbuka } from '@/services/bills/split-bill';
export { bacaBarisPisah } from '@/services/bills/split-lines';
export { awaitCentralBill } from '@/services/bills/central-bill';
export { holdOrder } from '@/services/bills/take-over';
export { checkBillWithServer, recheckBillAfterSync } from '@/services/bills/central-check';
export { recordCashMutation } from '@/services/cash/cash-movement.service';
export { readExpectedCash } from '@/services/cash/drawer-cash';
export { recordDrawerPurchase } from '@/services/cash/drawer-purchase';
export { readExpenseCategories } from '@/services/cash/expense-categories';
export { cancelExpense, recordExpense } from '@/services/cash/expense.service';
export { getOpenShiftOfUser } from '@/services/cash/shift.service';
export { listPayables, recordSupplierPayment } from '@/services/cash/payables';
export { listReceivables, recordReceivablePayment } from '@/services/cash/receivables';
export { saveCustomer } from '@/services/customers/customer.service';
export { saveDeliveryPartner } from '@/services/customers/delivery-partner.service';
export { saveLoyaltyProgram, saveLoyaltyTiers } from '@/services/customers/loyalty.service';
export { lookupMemberBenefits } from '@/services/customers/member-benefits';
export { createLoyaltyMember, updateLoyaltyMember } from '@/services/customers/loyalty-members';
export { createWayToMoney } from '@/pages/kasir/checkout/way-to-money';
export * from '@/pages/kasir/choose-place';
export { findSeat } from '@/pages/kasir/reservations/find-seat';
export { readCartTotals } from '@/pages/kasir/use-cart-totals';
export { askWhoseOf, findWhoseBill } from '@/pages/kasir/whose-bill';
export { finishConnecting } from '@/pages/masuk/connect/finish-connecting';
export { createStaff } from '@/services/accounts/staff.service';
export { registerTablet, signInToDashboard } from '@/services/device/connect-by-password';
export { connectWithPairingCode } from '@/services/device/connect-tablet';
export { BACKUP_TABLES } from '@/services/device/backup-tables';
export {
  ignoreQuarantineGroup,
  listQuarantineGroups,
  PESAN_KARANTINA_SUDAH_ADA,
  sendQuarantineGroup,
} from '@/services/device/quarantine-decisions';
export { replaceTablesFromBackup } from '@/services/device/restore-tables';
export { hitungBelumTerkirim } from '@/services/device/unsent-counts';
export { floorTableStatusOf } from '@/lib/floor/table-status';
export { cancelDpPreOrder } from '@/services/floor/cancel-pre-order';
export {
  cancelReservationDeposit,
  completeReservationsOf,
  listTodayTableReservations,
  setReservationStatus,
} from '@/services/floor/reservations';
export { listRoomsWithTables } from '@/services/floor/rooms';
export { processDpPreOrder } from '@/services/floor/serve-pre-order';
export { moveOpenOrder } from '@/services/floor/tables.service';
export { markItemsMade, markLineServed } from '@/services/kitchen/kitchen-marks';
export { forgetNotice, listKeptNotices } from '@/services/kitchen/kept-notices';
export { loadKitchenOrders } from '@/services/kitchen/kitchen-display';
export { deleteMenuImage, saveMenuImage, setMenuImagePrimary } from '@/services/menu/menu-photos';
export { createMenuCategory } from '@/services/menu/categories';
export { createMenuItem, deleteMenuItem, updateMenuItem } from '@/services/menu/menu.service';
export {
  createPriceLevel,
  listPriceLevelItemPrices,
  setPriceLevelItemPrice,
} from '@/services/menu/price-level.service';
export { modifierLinkStatements } from '@/services/menu/modifiers';
export { deliveryPartnerReport } from '@/reports/delivery-partners';
export { localSalesReport } from '@/reports/sales';
export { cancelBill, cancelOrder, voidOrder } from '@/services/order/undo/cancel-void';
export { cartTariff } from '@/services/order/bill/cart-content';
export { saveOrderOpen } from '@/services/order/bill/keep-bill';
export { madeOnlyBill } from '@/services/order/bill/amounts-due';
export { readOffers } from '@/services/order/price/offers';
export { resumeOrderToCart } from '@/services/order/bill/resume-order';
export { promoteOpenOrderToPaid } from '@/services/order/pay/pay-bill';
export { readOrderDeposit, resolveReservationDeposit } from '@/services/order/ground/deposit';
export { findPossibleGuests } from '@/services/order/ground/possible-guests';
export { priceBill } from '@/services/order/price/price-bill';
export { refundOrderItems } from '@/services/order/undo/refund-items';
export { refundOrder } from '@/services/order/undo/refund-order';
export { saveOrder } from '@/services/order/pay/save-paid';
export { updateOpenOrder } from '@/services/order/bill/update-bill';
export { guestMoneyAdvice, readGuestMoney } from '@/services/payment/guest-money';
export { processPayment } from '@/services/payment/process-payment';
export { loadReceiptData } from '@/services/printing/receipt-data';
export { updateTableReservation } from '@/services/floor/reservations';
export { updateOutletSettings } from '@/services/settings/outlet-settings.service';
export { closeShift } from '@/services/shift/close-shift';
export { openShift } from '@/services/shift/open-shift';
export { postStockOpname, readStockToCount } from '@/services/stock/opname';
export { cancelProductionBatch } from '@/services/stock/cancel-production';
export { cancelPurchaseOrder } from '@/services/stock/cancel-purchase';
export { retryPendingPostings } from '@/services/stock/postings';
export { createProductionBatch } from '@/services/stock/production.service';
export { createMaterial } from '@/services/stock/materials';
export { createPurchaseOrder } from '@/services/stock/purchases';
export { createSupplier } from '@/services/stock/suppliers';
export { addRecipeLine, revokeRecipeLine } from '@/services/stock/recipes';
export { recordStockMutation } from '@/services/stock/stock';
export { useActiveShiftStore } from '@/stores/active-shift.store';
export { useAppStore } from '@/stores/app.store';
export { useAuthStore } from '@/stores/auth.store';
export { useCartStore } from '@/stores/cart.store';
export { useKitchenPrintStore } from '@/stores/kitchen-print.store';
export * from '@/stores/guest-payments';
export { useBayarTamuStore } from '@/stores/guest-payments.store';
export { terimaDpReservasi, tolakDpReservasi } from '@/stores/online-deposits';
export { useReservasiOnlineStore } from '@/stores/online-deposits.store';
export { differsFromSavedBill } from '@/stores/unsaved-changes';
export { unsentMoneyQuery } from '@/sync/ground/pending-money';
export { clearRejectedProposals } from '@/sync/pull/decisions';
export { forgetRefusedSettings } from '@/sync/push/outlet-settings';
export { sendingPace } from '@/sync/push/push-place';
export * from '@/sync/push/refusals';
export * from '@/sync/sync.service';
export { plugInPrinters } from '#test/printer/fake-bluetooth';
export * from '#test/reservations';
export * from '#test/sale';
export { approvalBy } from '#test/accounts';
export { serverNowIso } from '@/lib/server-clock';
/** By the tablet's own clock. */
export const nowHere = () => new Date();
