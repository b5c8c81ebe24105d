/*
 * Wraps the report functions of the neighbouring modules in TanStack Query options, so that a
 * screen gets cache key and loader together. Each factory puts what it was asked for into the key,
 * which makes another period, outlet or party an entry of its own. Nothing is read until the
 * options are put to use.
 */
import { queryOptions } from '@tanstack/react-query';
import { wibDaysOf, type Period } from '@/lib/report-period';
import { customerLedger, listLedgerCustomers, supplierLedger, type LedgerReport } from './ledgers';
import { localWasteReport, materialConsumptionReport } from './materials';
import { memberPointsReport, pointsFlowReport } from './points';

/** Reports that only this tablet can make. */

export const consumptionQuery = ({ from, to }: Period) =>
  queryOptions({
    queryKey: ['rep-consumption', from, to],
    queryFn: () => materialConsumptionReport(from, to),
  });

export const wasteQuery = ({ from, to }: Period) =>
  queryOptions({ queryKey: ['rep-waste', from, to], queryFn: () => localWasteReport(from, to) });

export const pointsBalanceQuery = (outletId: string) =>
  queryOptions({ queryKey: ['rep-points-balance', outletId], queryFn: () => memberPointsReport(outletId) });

/**
 * The period stands in the key as an object, which TanStack Query hashes by content: equal dates
 * find the same entry.
 */
export const pointsUsageQuery = (outletId: string, period: Period) =>
  queryOptions({
    queryKey: ['rep-points-usage', outletId, period],
    queryFn: () => pointsFlowReport({ outletId, ...period }),
  });

export const ledgerCustomersQuery = ({ from, to }: Period) =>
  queryOptions({ queryKey: ['ledger-customers', from, to], queryFn: () => listLedgerCustomers(from, to) });

/** What somebody owes the business, or the business somebody. */
export const ledgerQuery = (side: 'supplier' | 'customer', party: string, period: Period) =>
  queryOptions({
    queryKey: ['ledger', side, party, period],
    queryFn: (): Promise<LedgerReport> => {
      const read = side === 'supplier' ? supplierLedger : customerLedger;
      // The ledgers reckon in days, so the period's two times are turned into days first.
      return read(party, ...wibDaysOf(period));
    },
  });
