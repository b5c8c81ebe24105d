/*
 * Answers the test server's calls about signing in, the business and PINs, out of the one Business
 * object that each route is given. Every way of signing in ends in session, and those for tablets
 * add tabletFields. A changed PIN goes through storePin, which keeps the account and its synced
 * user record at the same version. The first account in the list stands for the owner.
 */
import { hashSync } from 'bcryptjs';
import type { Business, ServerAccount } from './business';
import type { Call, Reply, Routes } from './server';
import type { Row } from './sync/records';
import { asTablet } from './tablets';
import { accessToken, signedInAccount } from './tokens';

export const accountRoutes: Routes = {
  'POST /api/v1/auth/login': ({ body }, business) => {
    const account = business.accounts.find(({ email }) => email === body.email);
    // An unknown email and a wrong password get the same reply.
    const accepted = account && account.password === body.password;
    return accepted ? session(business, account) : { status: 401, body: { error: 'kredensial salah' } };
  },

  'POST /api/v1/auth/tukar-kode-tablet': ({ body }, business) => {
    const at = business.tabletCodes.indexOf(String(body.kode));
    if (at < 0) return { status: 401, body: { error: 'kode sudah dipakai' } };
    // A code works once: it leaves the list here, so a second try finds nothing and gets 401.
    business.tabletCodes.splice(at, 1);
    return session(business, business.accounts[0]!, tabletFields(business));
  },

  'POST /api/v1/auth/google-tablet': ({ body }, business) => {
    const email = business.googleTokens[String(body.id_token)];
    if (!email) return { status: 401, body: { error: 'token Google ditolak' } };
    const known = business.accounts.find((account) => account.email === email);
    // An email without an account gets a question back first, and nothing is stored. The same call
    // with a business name then registers it.
    if (!known && !body.business_name) {
      return { body: { data: { butuh_profil: true, email, owner_name: 'Nama Google' } } };
    }
    return session(business, known ?? register(business, email, body), tabletFields(business));
  },

  'POST /api/v1/auth/revoke': ({ body }, business) => {
    business.revokedTokens.push(String(body.refresh_token));
    return { body: { data: null } };
  },

  'GET /api/v1/tenant/outlets': (call, business) => signedIn(call, business, { data: business.outlets }),
  'GET /api/v1/tenant': (call, business) => signedIn(call, business, { data: { name: business.name } }),

  'POST /api/v1/mobile/akun/pin': asTablet(({ body }, business) => {
    // The target is whose PIN changes, the actor is who proves that they may do it. They can be
    // the same account.
    const [target, actor] = [body.user_id, body.pelaku_id].map((id) =>
      business.accounts.find((account) => account.id === id),
    );
    if (!target || !actor) return { status: 403, body: { message: 'tak_boleh' } };
    // A password that is sent decides alone, even if a PIN came with it. The check for an empty
    // PIN keeps an actor who has none from proving anything with an empty one.
    const proved = body.bukti_sandi
      ? body.bukti_sandi === actor.password
      : actor.pin !== '' && body.bukti_pin === actor.pin;
    if (!proved) return { status: 401, body: { message: 'bukti_salah' } };
    // The tablet must know the latest PIN before it replaces it. With version 3 stored, a call
    // with 2 gets 409 and the stored PIN's hash, while a call with 3 succeeds and makes it 4.
    if (body.pin_versi !== target.pinVersion) {
      return { status: 409, body: { message: 'konflik', data: storedPin(target) } };
    }
    storePin(business, target, String(body.pin_baru));
    return { body: { data: storedPin(target) } };
  }),
};

/** Every tablet of the business gets it with its next pull. */
export function storePin({ sync }: Business, account: ServerAccount, pin: string): void {
  // Both fields change before the record does, because storedPin reads them from the account.
  account.pin = pin;
  account.pinVersion += 1;
  sync.records.change('users', account.id, storedPin(account));
}

function session(business: Business, account: ServerAccount, more: object = {}): Reply {
  const { id, email, name, role } = account;
  // The refresh token depends on the account alone, so signing in again gives the same one.
  const tokens = { access_token: accessToken(business.id, { sub: id }), refresh_token: `segar-${id}` };
  return { body: { data: { ...tokens, user: { id, email, name, role }, ...more } } };
}

function tabletFields(business: Business): object {
  const owner = business.accounts[0]!;
  return {
    tiket_pin: `tiket-${owner.id}`,
    punya_pin: owner.pin !== '',
    outlet_id: business.preselectedOutlet,
  };
}

function register(business: Business, email: string, body: Call['body']): ServerAccount {
  const name = String(body.owner_name);
  const account = { id: 'baru', name, email, role: 'owner' as const, password: '', pin: '', pinVersion: 0 };
  // Goes to the front, where tabletFields looks for the owner; at the end, the tablet would get
  // the ticket of an earlier account.
  business.accounts.unshift(account);
  business.name = String(body.business_name);
  return account;
}

function signedIn(call: Call, business: Business, body: object): Reply {
  return signedInAccount(call, business) ? { body } : { status: 401 };
}

function storedPin({ pin, pinVersion }: ServerAccount): Row {
  // Each call salts anew, so the same PIN gives another hash: compare versions, not hashes. Cost 4
  // is the lowest that bcrypt takes, which keeps tests quick.
  return { pin_hash: hashSync(pin, 4), pin_versi: pinVersion };
}
