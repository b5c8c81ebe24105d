import { hashSecret } from '@/lib/people/secret';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { buildSettings } from '@/config/build-settings';
import { query, run } from '@/db/database';
import { recordDeviceBusiness } from '@/services/central/device-business';
import { ambilAlihPemilikBawaan } from '@/services/accounts/akun-bawaan.service';
import { tundaPinAtasan } from '@/services/accounts/session';
import { PESAN_TANPA_PIN } from '@/services/accounts/sign-in';
import type { Tables } from '@/db/rows';
import { ALAMAT_SERVER_BAWAAN } from '@/lib/web/alamat-server';
import { addAccount, connectTablet } from '#test/accounts';
import { reachCentralServer } from '#test/central-server/reach';
import type { CentralServer } from '#test/central-server/server';
import { openTestDatabase } from '#test/database';
import { stored } from '#test/local-storage';
import { useAuthStore } from './auth.store';

const auth = () => useAuthStore.getState();
const session = () => JSON.parse(stored.get('auth_session') ?? 'null') as Record<string, unknown> | null;
/** The store of an app that has just been started. */
const restart = () => useAuthStore.setState(useAuthStore.getInitialState(), true);

beforeEach(async () => {
  stored.clear();
  restart();
  await openTestDatabase();
  await addAccount({
    id: 'owner',
    role: 'owner',
    email: 'Ibu@Warung.id',
    password: 'sandi-ibu',
    pin: '739152',
  });
  await addAccount({
    id: 'kasir',
    role: 'cashier',
    email: 'k@warung.id',
    password: 'sandi-ani',
    pin: '582913',
  });
});

describe('signing in', () => {
  test('by e-mail, however it is typed', async () => {
    expect(await auth().loginEmail('  IBU@warung.ID ', 'sandi-ibu')).toEqual({ ok: true });
    expect(auth()).toMatchObject({
      currentUser: { id: 'owner' },
      isLocked: false,
      wajibGantiKredensial: false,
    });
    expect(session()?.userId).toBe('owner');
  });

  test('a cashier is sent to the PIN, and the right password clears his count', async () => {
    for (let time = 0; time < 4; time += 1) await auth().loginEmail('k@warung.id', 'salah');
    const answer = await auth().loginEmail('k@warung.id', 'sandi-ani');
    expect(answer).toEqual({ ok: false, error: 'Akun kasir harus login menggunakan PIN' });
    expect(await auth().loginEmail('k@warung.id', 'salah')).toEqual({ ok: false, error: 'Kata sandi salah' });
    expect(auth().currentUser).toBeNull();
  });

  test('whoever signs in while the password is still being checked keeps the tablet', async () => {
    const late = auth().loginEmail('ibu@warung.id', 'sandi-ibu');
    expect(await auth().loginPin('kasir', '582913')).toEqual({ ok: true });
    expect(await late).toMatchObject({ ok: false });
    expect(auth().currentUser?.id).toBe('kasir');
    expect(session()?.userId).toBe('kasir');
  });

  test('wrong tries lock an e-mail that nobody has, too', async () => {
    const answers = [];
    for (let time = 0; time < 6; time += 1) answers.push(await auth().loginEmail('x@warung.id', 'salah'));
    expect(answers.map((answer) => !answer.ok && answer.error.slice(0, 20))).toEqual([
      ...Array<string>(4).fill('Akun tidak ditemukan'),
      ...Array<string>(2).fill('Terlalu banyak perco'),
    ]);
  });

  test('leaves no secret anywhere', async () => {
    const console = ['log', 'info', 'warn', 'error'] as const;
    const spies = console.map((method) => vi.spyOn(globalThis.console, method));
    await auth().loginEmail('ibu@warung.id', 'hampir-benar');
    await auth().loginEmail('Kopi@Susu-123', 'apa saja');
    await auth().loginPin('kasir', '582914');
    await auth().loginPin('kasir', '582913');
    await expect.poll(() => query('SELECT id FROM audit_log')).toHaveLength(4);
    const traces = [
      await query('SELECT * FROM audit_log'),
      await query('SELECT * FROM app_settings'),
      [...stored],
      spies.map((spy) => spy.mock.calls),
    ];
    expect(JSON.stringify(traces)).not.toMatch(/hampir-benar|kopi@susu|582914|582913/i);
  });
});

describe('the lock', () => {
  beforeEach(async () => {
    await auth().loginPin('kasir', '582913');
  });

  test('opens to the PIN alone, and gives no longer session', async () => {
    const before = session();
    auth().lock();
    expect(await auth().unlockWithPin('111222')).toEqual({ ok: false, error: 'PIN salah' });
    expect(auth().isLocked).toBe(true);
    await run(`UPDATE users SET name = 'Ani' WHERE id = 'kasir'`);
    expect(await auth().unlockWithPin('582913')).toEqual({ ok: true });
    expect(auth()).toMatchObject({ isLocked: false, currentUser: { name: 'Ani' } });
    expect(session()).toEqual(before);
  });

  test('opens to the PIN that a sync has brought, and no longer to the one before', async () => {
    auth().lock();
    await run(`UPDATE users SET pin_hash = ? WHERE id = 'kasir'`, [await hashSecret('739164')]);
    expect(await auth().unlockWithPin('582913')).toEqual({ ok: false, error: 'PIN salah' });
    expect(await auth().unlockWithPin('739164')).toEqual({ ok: true });
  });

  test('opens after a mistyped PIN also while the tablet can store nothing', async () => {
    auth().lock();
    await auth().unlockWithPin('111222');
    await run(`CREATE TRIGGER penuh BEFORE DELETE ON app_settings
      BEGIN SELECT RAISE(ABORT, 'database or disk is full'); END`);
    expect(await auth().unlockWithPin('582913')).toEqual({ ok: true });
  });

  test('stays shut for somebody who has signed out during the comparison', async () => {
    auth().lock();
    const unlocking = auth().unlockWithPin('582913');
    auth().logout();
    expect((await unlocking).ok).toBe(false);
    expect(auth().currentUser).toBeNull();
  });

  test('lets nobody in who has no PIN to open it', async () => {
    await run(`UPDATE users SET pin_hash = ' ' WHERE id = 'kasir'`);
    expect(await auth().unlockWithPin('582913')).toEqual({ ok: false, error: PESAN_TANPA_PIN });
    auth().lock();
    await expect.poll(() => auth().currentUser).toBeNull();
  });

  test('asks nobody for the PIN that came with the tablet, not after a restart either', async () => {
    const [owner] = buildSettings.builtInAccounts;
    await addAccount({ id: 'bawaan', ...owner! });
    const comeIn = () => auth().loginEmail(owner!.email, owner!.password);
    await comeIn();
    auth().lock();
    await expect.poll(() => auth().currentUser).toBeNull();
    await comeIn();
    restart();
    await auth().restoreSession();
    await expect.poll(() => auth().currentUser).toBeNull();
  });
});

describe('after a restart', () => {
  beforeEach(async () => {
    await auth().loginPin('kasir', '582913');
    restart();
  });

  test('the user is back, behind the lock', async () => {
    await auth().restoreSession();
    expect(auth()).toMatchObject({ currentUser: { id: 'kasir' }, isLocked: true });
  });

  test.each([
    [
      'its time is over',
      () => stored.set('auth_session', `{"userId":"kasir","sessionExpiresAt":${Date.now() - 1}}`),
    ],
    ['it would never end', () => stored.set('auth_session', '{"userId":"kasir"}')],
    ['it is damaged', () => stored.set('auth_session', '{"userId"')],
    ['the account was closed', () => run(`UPDATE users SET is_active = 0 WHERE id = 'kasir'`)],
    ['the account has no PIN', () => run(`UPDATE users SET pin_hash = NULL WHERE id = 'kasir'`)],
  ])('a session is dropped when %s', async (_, happens) => {
    await happens();
    await auth().restoreSession();
    expect(auth().currentUser).toBeNull();
    expect(stored.has('auth_session')).toBe(false);
  });

  test('a failing database does not cost the session', async () => {
    vi.spyOn(console, 'warn').mockImplementationOnce(() => undefined);
    await run('ALTER TABLE users RENAME TO hilang');
    await auth().restoreSession();
    expect(auth().currentUser).toBeNull();
    expect(stored.has('auth_session')).toBe(true);
  });
});

test('after a sync the rights are the new ones, and a closed account is out', async () => {
  await auth().loginPin('kasir', '582913');
  const before = auth();
  await auth().segarkanSesi();
  expect(auth()).toBe(before);
  await run(`INSERT INTO user_permissions (user_id, can_refund) VALUES ('kasir', 1)`);
  await auth().segarkanSesi();
  expect(auth().permissions).toMatchObject({ can_refund: 1 });
  await run(`UPDATE users SET is_active = 0 WHERE id = 'kasir'`);
  await auth().segarkanSesi();
  expect(auth().currentUser).toBeNull();
  expect(stored.size).toBe(0);
});

test('the superiors that the server knows sign in by PIN, and without a server the owner with an own one', async () => {
  await addAccount({ id: 'manajer', role: 'manager', pin: '284605', dikenal_pusat: 1 });
  await addAccount({ id: 'tanpa-pin', role: 'manager', dikenal_pusat: 1 });
  await addAccount({ id: 'pelayan', role: 'waiter' });
  const offered = async () => (await auth().listActiveCashiers()).map(({ id }) => id);
  expect(await offered()).toEqual(['owner', 'manajer', 'kasir', 'pelayan']);
  const [builtIn] = buildSettings.builtInAccounts;
  await addAccount({ id: 'bawaan', ...builtIn! });
  expect(await offered()).not.toContain('bawaan');
  await connectTablet(ALAMAT_SERVER_BAWAAN);
  expect(await offered()).toEqual(['manajer', 'kasir', 'pelayan']);
});

describe('when the owner of the business takes the built-in account over, whoever works under it', () => {
  const [builtIn] = buildSettings.builtInAccounts;
  const ibu = { id: 'ibu', role: 'owner', dikenal_pusat: 1 } as const;
  const comeIn = async (person: { password?: string; pin?: string } = {}) => {
    const account = { ...builtIn!, ...person };
    await addAccount({ id: 'bawaan', ...account });
    await auth().loginEmail(account.email, account.password);
  };

  test('proves to be her with the PIN, having come in with the first password', async () => {
    await addAccount({ ...ibu, pin: '604817' });
    await comeIn();
    await auth().alihkanSesi('bawaan', 'ibu');
    expect(auth()).toMatchObject({ currentUser: { id: 'ibu' }, isLocked: true });
    expect(await auth().unlockWithPin(builtIn!.pin)).toMatchObject({ ok: false });
    expect(await auth().unlockWithPin('604817')).toEqual({ ok: true });
  });

  test('signs in anew where she has no PIN yet', async () => {
    await addAccount(ibu);
    await comeIn();
    await auth().alihkanSesi('bawaan', 'ibu');
    await expect.poll(() => auth().currentUser).toBeNull();
  });

  test.each<[string, { password?: string; pin?: string }, () => void]>([
    ['the dashboard has proved to be her', {}, () => auth().noteOwnerProof()],
    ['has a password and PIN of their own', { password: 'sandi-tablet', pin: '284605' }, () => undefined],
  ])('works on if %s', async (_, person, happens) => {
    await addAccount({ ...ibu, pin: '604817' });
    await comeIn(person);
    happens();
    await auth().alihkanSesi('bawaan', 'ibu');
    expect(auth()).toMatchObject({ currentUser: { id: 'ibu' }, isLocked: false });
  });

  test('works on where a sync finds the old account switched off before they have left it', async () => {
    await connectTablet(ALAMAT_SERVER_BAWAAN);
    await addAccount({ ...ibu, password: 'sandi-dasbor', pin: '604817' });
    await comeIn();
    auth().noteOwnerProof();
    expect(await ambilAlihPemilikBawaan()).toBe('diambil-alih');
    await auth().segarkanSesi();
    expect(auth()).toMatchObject({ currentUser: { id: 'ibu' }, isLocked: false });
  });
});

describe('work waits for new credentials', () => {
  const [, builtInCashier] = buildSettings.builtInAccounts;
  const fromServer = { id: 'bos', email: 'bos@warung.id', password: 'sandi-bos', dikenal_pusat: 1 };
  const newManager = () => addAccount({ ...fromServer, role: 'manager' });

  test.each<[string, () => Promise<unknown>, string, boolean]>([
    ['a cashier with the built-in PIN', () => addAccount({ id: 'k', ...builtInCashier! }), 'k', true],
    [
      'a cashier with only the built-in password',
      () => addAccount({ id: 'k', ...builtInCashier!, pin: '284605' }),
      'k',
      false,
    ],
    ['an owner beside such a cashier', () => addAccount({ id: 'k', ...builtInCashier! }), 'owner', true],
    ['an owner without a PIN', () => addAccount({ ...fromServer, role: 'owner' }), 'bos', true],
    ['a manager without a PIN', newManager, 'bos', false],
    ['a manager who can make one', () => newManager().then(() => connectTablet('x')), 'bos', true],
    [
      'a manager on a tablet switched offline',
      () => newManager().then(() => connectTablet('x', 'offline')),
      'bos',
      false,
    ],
  ])('of %s', async (_, happens, id, waits) => {
    await happens();
    useAuthStore.setState({ currentUser: { id } as Tables['users'] });
    await auth().periksaKredensialBawaan();
    expect(auth().wajibGantiKredensial).toBe(waits);
  });

  test('but not of a manager who will make the PIN later', async () => {
    await newManager();
    await connectTablet('x');
    await auth().loginEmail('bos@warung.id', 'sandi-bos');
    expect(auth().wajibGantiKredensial).toBe(true);
    tundaPinAtasan('bos');
    await auth().periksaKredensialBawaan();
    expect(auth().wajibGantiKredensial).toBe(false);
  });
});

describe('the password of the dashboard', () => {
  const [builtInOwner] = buildSettings.builtInAccounts;
  const signIn = () => auth().loginEmail('ibu@warung.id', ' sandi dasbor ');
  let server: CentralServer;

  beforeEach(async () => {
    server = await reachCentralServer();
    await openTestDatabase();
    const ibu = { id: 'ibu', role: 'owner' as const, email: 'ibu@warung.id', dikenal_pusat: 1 };
    await addAccount({ ...ibu, password: 'sandi-lama' });
    await connectTablet(ALAMAT_SERVER_BAWAAN);
  });
  afterEach(() => server.close());

  test('works at once, and from then on without the server', async () => {
    await addAccount({ id: 'bawaan', ...builtInOwner!, pin: '739152' });
    expect(await signIn()).toEqual({ ok: true });
    // The built-in owner has just made way, and left this account the PIN in use.
    expect(auth().currentUser).toMatchObject({ id: 'ibu', pin_hash: expect.stringMatching(/^\$2/) });
    auth().logout();
    await server.close();
    expect(await signIn()).toEqual({ ok: true });
  });

  test.each([
    ['while the server can’t be reached', () => server.close(), 'saat tablet tersambung internet.'],
    [
      'while the server is busy',
      async () => void server.disturb('/api/v1/auth/login', { status: 429 }),
      'beberapa menit lagi.',
    ],
    ['for another business', () => recordDeviceBusiness(crypto.randomUUID(), 'Lain'), 'Kata sandi salah'],
    ['for another account', async () => void (server.business.accounts[0]!.id = 'ayah'), 'Kata sandi salah'],
  ])('opens nothing %s', async (_, happens, ending) => {
    await happens();
    expect(await signIn()).toEqual({ ok: false, error: expect.stringMatching(new RegExp(`${ending}$`)) });
    expect(auth().currentUser).toBeNull();
  });
});
