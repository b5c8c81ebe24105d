/*
 * Ties each report's id to its label and to the component that draws it, so a screen can build its
 * tab bar and its content from one table. The components share one props type, which lets the
 * chosen one be rendered without knowing which it is. A second list names the ids left to a user
 * who is locked to their own history. The imports are static, so loading this table loads the tabs
 * too.
 */
import type { ComponentType } from 'react';
import type { ReportTab } from '@/reports/report-tabs';
import type { ReportTabProps } from './ReportScreen';
import { AuditReportTab } from './AuditReportTab';
import { ConsumptionReportTab } from './ConsumptionReportTab';
import { ExpenseReportTab } from './ExpenseReportTab';
import { KitchenReportTab } from './KitchenReportTab';
import { LedgerReportTab } from './LedgerReportTab';
import { MemberPointsReportTab } from './MemberPointsReportTab';
import { PurchaseReportTab } from './PurchaseReportTab';
import { StockTransferReportTab } from './StockTransferReportTab';
import { WaiterTipReportTab } from './WaiterTipReportTab';
import { WasteReportTab } from './WasteReportTab';
import { PriceLevelReportTab } from './PriceLevelReportTab';
import { ProfitLossReportTab } from './ProfitLossReportTab';
import { ProfitReportTab } from './ProfitReportTab';
import { PromoReportTab } from './PromoReportTab';
import { SalesReportTab } from './SalesReportTab';
import { ServiceChargeReportTab } from './ServiceChargeReportTab';
import { ShiftReportTab } from './ShiftReportTab';
import { TaxReportTab } from './TaxReportTab';

/**
 * One row of the table. The id is checked against ReportTab, so a misspelled one doesn't compile,
 * but a ReportTab without a row isn't noticed by the type. Content is a component and not an
 * element, so nothing is rendered until a tab is picked. The days flag is either true or absent;
 * ShiftReportTab, for one, carries it because it never reads the period it is given.
 */
interface ListedTab {
  id: ReportTab;
  label: string;
  Content: ComponentType<ReportTabProps>;
  /** It has dates of its own. */
  ownDays?: true;
}

/** In the order in which they stand. */
export const REPORT_TABS: readonly ListedTab[] = [
  { id: 'sales', label: 'Penjualan', Content: SalesReportTab },
  { id: 'profit', label: 'Profit & HPP', Content: ProfitReportTab },
  { id: 'neraca', label: 'Neraca P&L', Content: ProfitLossReportTab },
  { id: 'price_level', label: 'Harga Khusus', Content: PriceLevelReportTab },
  { id: 'tax', label: 'Pajak', Content: TaxReportTab },
  { id: 'service', label: 'Service', Content: ServiceChargeReportTab },
  { id: 'shift', label: 'Shift', Content: ShiftReportTab, ownDays: true },
  { id: 'promo', label: 'Promo', Content: PromoReportTab },
  { id: 'expense', label: 'Biaya', Content: ExpenseReportTab },
  { id: 'consumption', label: 'Konsumsi', Content: ConsumptionReportTab },
  { id: 'tips', label: 'Tip Pelayan', Content: WaiterTipReportTab },
  { id: 'waste', label: 'Waste', Content: WasteReportTab },
  { id: 'purchase', label: 'Pembelian', Content: PurchaseReportTab },
  { id: 'ledger', label: 'Buku Besar', Content: LedgerReportTab },
  { id: 'points', label: 'Poin Member', Content: MemberPointsReportTab },
  { id: 'kitchen', label: 'Kinerja Dapur', Content: KitchenReportTab },
  { id: 'transfer', label: 'Transfer', Content: StockTransferReportTab },
  { id: 'audit', label: 'Audit Log', Content: AuditReportTab, ownDays: true },
];

/** What remains for whoever sees only their own history. */
export const LOCKED_REPORT_TABS: readonly ReportTab[] = ['sales', 'shift'];
