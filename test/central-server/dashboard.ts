/*
 * Trades the PIN of an owner or manager for a report token, and that token for a dashboard ticket.
 * The token has to be issued first, as the ticket route looks it up in the business's
 * reportTokens.
 */
import type { Routes } from './server';
import { asTablet } from './tablets';

/** Reports stay open for half an hour after a PIN. */
const TOKEN_MS = 30 * 60_000;

/** What owners and managers see of the server from a tablet. */
export const dashboardRoutes: Routes = {
  'POST /api/v1/mobile/sync/laporan/token': asTablet(({ body }, business) => {
    const account = business.accounts.find(({ id }) => id === body.user_id);
    // An empty PIN means that none is held, so it must not match an empty entry.
    if (!account || account.pin === '' || account.pin !== body.pin) {
      return { status: 401, body: { message: 'pin_salah' } };
    }
    if (!['owner', 'manager'].includes(account.role))
      return { status: 403, body: { message: 'bukan_atasan' } };
    // The count keeps tokens of one account apart: laporan-ibu-1, then laporan-ibu-2.
    const token = `laporan-${account.id}-${business.reportTokens.length + 1}`;
    business.reportTokens.push(token);
    const kedaluwarsa = new Date(Date.now() + TOKEN_MS).toISOString();
    return { body: { data: { token, kedaluwarsa } } };
  }),

  'POST /api/v1/mobile/sync/dasbor/tiket': asTablet(({ body }, business) =>
    business.reportTokens.includes(String(body.token_laporan))
      ? { body: { data: { tiket: 'a1'.repeat(32) } } }
      : { status: 403, body: { message: 'token_laporan' } },
  ),
};
