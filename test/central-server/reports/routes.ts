/*
 * Serves all reports through one route: it checks the token, picks the answer by the name in the
 * path, and only then reads the facts for the outlet and period that the answer works on.
 */
import type { Business } from '#test/central-server/business';
import type { Routes } from '#test/central-server/server';
import { REPORTS } from './answers';
import { readFacts, type RowsOf } from './facts';

/** The reports of a whole outlet, for owners and managers who have proved themselves with their PIN. */
export const reportRoutes: Routes = {
  'GET /api/v1/reports/:path': ({ headers, params, query }, business) => {
    const token = headers.authorization?.replace('Bearer ', '') ?? '';
    if (!business.reportTokens.includes(token)) return { status: 401, body: { error: 'Masukkan PIN lagi.' } };
    // The cast only satisfies the type checker. An unknown name gives undefined, which the next
    // line turns into a 404.
    const answerOf = REPORTS[params.path as keyof typeof REPORTS];
    if (!answerOf) return { status: 404, body: { error: 'tidak ditemukan' } };
    const facts = readFacts(rowsOf(business), {
      outletId: query.get('outlet_id') ?? '',
      from: query.get('date_from') ?? '',
      to: query.get('date_to') ?? '',
      cashier: query.get('kasir_id'),
    });
    return { body: { data: answerOf(facts, query) } };
  },
};

export function rowsOf({ sync }: Business): RowsOf {
  return (table) => sync.records.rows(table) as never;
}
