/*
 * Tests the programme, its tiers, the members and the statistics against a test database. Before
 * each test the database is opened and an owner, a programme and three tiers are saved through the
 * service itself. Where a test needs points, visits or old dates, it writes them with plain SQL,
 * past the service, and then looks at what the service makes of them.
 */
import { beforeEach, describe, expect, test } from 'vitest';
import { getFirst, query, run } from '@/db/database';
import { addAccount } from '#test/accounts';
import { openTestDatabase, plansOf } from '#test/database';
import { writtenBy } from '#test/written';
import {
  createLoyaltyMember,
  findMemberByPhoneOrNik,
  getMemberPointLogs,
  searchLoyaltyMembers,
  updateLoyaltyMember,
} from './loyalty-members';
import {
  getLoyaltyTiers,
  loyaltyStatistics,
  saveLoyaltyProgram,
  saveLoyaltyTiers,
  type TierValues,
} from './loyalty.service';

const OUTLET = 'outlet';
const OWNER = 'pemilik';
const program = { programName: 'Teman Kopi', pointsPerRupiah: 0.0001, inactivityMonths: 12 };

/**
 * The name serves as id, so saving the same tiers again keeps their ids. The visits asked for rise
 * with the place: 0, 10 and 20 for the first three. Whatever stands in the last argument overrides
 * these defaults.
 */
const tier = (order: number, name: string, points: number, more: Partial<TierValues> = {}): TierValues => ({
  id: name,
  tier_order: order,
  name,
  color: '#94A3B8',
  min_points: points,
  min_visits: (order - 1) * 10,
  discount_pct: 5,
  discount_cap: 0,
  birthday_discount_pct: 10,
  birthday_discount_cap: 0,
  birthday_window_days: 7,
  ...more,
});
const tiers = [tier(1, 'Silver', 0), tier(2, 'Gold', 500), tier(3, 'Platinum', 2_000)];

beforeEach(async () => {
  await openTestDatabase();
  await addAccount({ id: OWNER, role: 'owner' });
  // The programme comes before the tiers, because saving tiers checks them by the basis that is
  // stored.
  await saveLoyaltyProgram(OUTLET, program, OWNER);
  await saveLoyaltyTiers(OUTLET, tiers, OWNER);
});

describe('programme and tiers', () => {
  test('members follow the basis and the thresholds at once', async () => {
    const { id } = await createLoyaltyMember(OUTLET, { name: 'Ratna', phone: '081270000055' }, OWNER);
    // Written directly, so the tier does not follow yet: the member stays in Silver until the next
    // save recomputes it.
    await run('UPDATE loyalty_members SET total_points = 600, visit_count = 25 WHERE id = ?', [id]);
    const tierNow = async () => (await findMemberByPhoneOrNik(OUTLET, '081270000055'))?.tier_name;

    await saveLoyaltyTiers(OUTLET, tiers, OWNER);
    // 600 points reach Gold at 500 but not Platinum at 2,000.
    expect(await tierNow()).toBe('Gold');
    await saveLoyaltyProgram(OUTLET, { ...program, tierBasis: 'visits' }, OWNER);
    // By visits the same member stands higher, since 25 is above Platinum's 20. The changed basis
    // alone sets off the recomputation, with no save of the tiers.
    expect(await tierNow()).toBe('Platinum');
    await saveLoyaltyTiers(OUTLET, [tier(1, 'Semua', 0)], OWNER);
    // The member's former tier is gone, so the recomputation has to put it into the one that is
    // left.
    expect(await tierNow()).toBe('Semua');
  });

  test('each tier keeps what it asks and gives', async () => {
    const caps = { min_spend: 900_000, discount_cap: 20_000, birthday_discount_cap: 50_000 };
    // Without ids the service has to make them, as for tiers that are new.
    const asked = [tier(1, 'Silver', 0), tier(2, 'Gold', 500, caps)].map((one) => ({
      ...one,
      id: undefined,
    }));
    const { loyalty_tiers } = await writtenBy(() => saveLoyaltyTiers('lain', asked, OWNER));
    expect(loyalty_tiers![1]).toEqual({ ...asked[1], outlet_id: 'lain' });
  });

  test('an answer to an older push cannot clear a newer edit of the tiers', async () => {
    // The lowest version is compared, so each of the tiers has to lie above the earlier push, not
    // just one of them.
    const version = () => getFirst<{ v: number }>('SELECT MIN(versi_lokal) AS v FROM loyalty_tiers');
    const pushed = (await version())!.v;
    await saveLoyaltyTiers(OUTLET, tiers, OWNER);
    expect((await version())!.v).toBeGreaterThan(pushed);
  });

  // Among the cases are limits that are just missed: six tiers where five are allowed, an equal
  // threshold where a higher one is needed, 101 percent, and a window of one and a half days.
  test.each([
    [[], 'Minimal 1 tier harus ada.'],
    [Array.from({ length: 6 }, (_, n) => tier(n + 1, `T${n}`, n * 10)), 'Maksimal 5 tier diperbolehkan.'],
    [[tier(1, 'Silver', 10)], 'Tier pertama harus memiliki min poin = 0.'],
    [
      [tier(1, 'Silver', 0), tier(2, 'Gold', 0)],
      'Min poin tier "Gold" harus lebih besar dari tier sebelumnya.',
    ],
    [[tier(1, ' ', 0)], 'Nama tier wajib diisi.'],
    [[tier(1, 'Silver', 0, { discount_pct: 101 })], 'Diskon tier "Silver" harus antara 0–100%.'],
    [
      [tier(1, 'Silver', 0, { birthday_window_days: 1.5 })],
      'Jendela ulang tahun tier "Silver" harus 0–90 hari.',
    ],
  ])('refused tiers change nothing (%#)', async (refused, message) => {
    await expect(saveLoyaltyTiers(OUTLET, refused, OWNER)).rejects.toThrow(message);
    // The checks run before the batch that deletes the old tiers, so all three are still there.
    expect((await getLoyaltyTiers(OUTLET)).map(({ name }) => name)).toEqual(['Silver', 'Gold', 'Platinum']);
  });

  test('two tiers at one place leave the old ones standing', async () => {
    // The thresholds 0 and 10 rise, so the service's own checks pass and the refusal comes from
    // the batch. That the old tiers survive shows that the deletion in it is undone as well.
    await expect(saveLoyaltyTiers(OUTLET, [tier(1, 'A', 0), tier(1, 'B', 10)], OWNER)).rejects.toThrow();
    expect(await getLoyaltyTiers(OUTLET)).toHaveLength(3);
  });
});

describe('members', () => {
  // The blanks around the name are there to show that it is stored trimmed.
  const ratna = { name: ' Ratna ', phone: '081270000055', nik: '3171234567890001', birthDate: '1990-06-10' };

  test('start in the lowest tier without points, and are found by phone or NIK', async () => {
    await createLoyaltyMember(OUTLET, ratna, OWNER);
    // The text is tried as a phone number first, finds nobody, and is then found as a NIK with its
    // blanks trimmed.
    const found = await findMemberByPhoneOrNik(OUTLET, ' 3171234567890001 ');
    expect(found).toMatchObject({ name: 'Ratna', tier_name: 'Silver', total_points: 0, is_dirty: 1 });
    // The same number is unknown in another outlet.
    expect(await findMemberByPhoneOrNik('lain', ratna.phone)).toBeNull();
  });

  test.each([
    [{ name: ' ', phone: '081200001111' }, 'Nama member wajib diisi.'],
    [{ name: 'Budi', phone: '+6281200001111' }, 'Nomor HP harus berupa 8–15 digit angka.'],
    [{ name: 'Budi', phone: '081200001111', nik: '123' }, 'NIK harus 16 digit angka.'],
    [{ name: 'Budi', phone: '081200001111', birthDate: '10/06/1990' }, 'Tanggal lahir tidak valid.'],
    [{ name: 'Budi', phone: ratna.phone }, 'Nomor HP 081270000055 sudah terdaftar sebagai member.'],
    [
      { name: 'Budi', phone: '081200001111', nik: ratna.nik },
      'NIK tersebut sudah terdaftar atas nama Ratna.',
    ],
  ])('%o is refused', async (values, message) => {
    // Ratna is registered before each case: the last two collide with her phone and NIK, and the
    // count of one shows that nothing was added.
    await createLoyaltyMember(OUTLET, ratna, OWNER);
    await expect(createLoyaltyMember(OUTLET, values, OWNER)).rejects.toThrow(message);
    expect(await query('SELECT id FROM loyalty_members')).toHaveLength(1);
  });

  test('an edit changes only what is given, by the same rules', async () => {
    const { id } = await createLoyaltyMember(OUTLET, ratna, OWNER);
    await createLoyaltyMember(OUTLET, { name: 'Budi', phone: '081200001111' }, OWNER);
    // This number belongs to Budi. The next edit sends Ratna's own number again, which has to be
    // accepted.
    await expect(updateLoyaltyMember(id, { phone: '081200001111' }, OWNER)).rejects.toThrow(
      'sudah terdaftar',
    );
    await updateLoyaltyMember(id, { name: 'Ratna Dewi', phone: ratna.phone, birthDate: null }, OWNER);
    const { name, nik, birth_date } = (await findMemberByPhoneOrNik(OUTLET, ratna.phone))!;
    // The NIK was not part of the edit and stays, while the null given for the birth date cleared
    // it.
    expect({ name, nik, birth_date }).toEqual({ name: 'Ratna Dewi', nik: ratna.nik, birth_date: null });
  });

  test('the search looks at name, phone and NIK, most points first', async () => {
    for (const [name, phone, points] of [
      ['Ayu', '081200001111', 5],
      ['Bayu', '081200002222', 9],
      ['Citra', '087700003333', 1],
    ] as const) {
      const { id } = await createLoyaltyMember(OUTLET, { name, phone }, OWNER);
      await run('UPDATE loyalty_members SET total_points = ? WHERE id = ?', [points, id]);
    }
    const names = async (search?: string) =>
      (await searchLoyaltyMembers(OUTLET, { search })).map(({ name }) => name);
    // LIKE ignores the case of plain letters, so "AYU" matches Bayu too, who comes first with 9
    // points against 5.
    expect(await names('AYU')).toEqual(['Bayu', 'Ayu']);
    // The dash is dropped, and 08770000 is the beginning of Citra's number.
    expect(await names('0877-0000')).toEqual(['Citra']);
    expect(await names()).toEqual(['Bayu', 'Ayu', 'Citra']);
  });
});

test('the statistics count who still comes', async () => {
  const { id } = await createLoyaltyMember(OUTLET, { name: 'Ayu', phone: '081200001111' }, OWNER);
  await createLoyaltyMember(OUTLET, { name: 'Bayu', phone: '081200002222' }, OWNER);
  // Ayu's last purchase is far beyond the 12 months of the programme. Bayu has never bought
  // anything and still counts as active, hence one active member of two.
  await run("UPDATE loyalty_members SET last_transaction_at = '2020-01-01T00:00:00.000Z' WHERE id = ?", [id]);
  // Only points given count as issued, so the total is 7 and not 4.
  for (const [log, points] of [
    ['a', 7],
    ['b', -3],
  ] as const) {
    await run(
      `INSERT INTO loyalty_point_logs (id, member_id, points_delta, reason, created_at)
       VALUES (?, ?, ?, 'purchase', '2026-01-01')`,
      [log, id, points],
    );
  }
  expect(await loyaltyStatistics(OUTLET)).toEqual({
    totalMembers: 2,
    activeMembers: 1,
    tierDistribution: [{ tier_name: 'Silver', color: '#94A3B8', count: 2 }],
    totalPointsIssued: 7,
  });
});

test("a member's points are found without reading those of all members", async () => {
  const [step] = await plansOf(() => getMemberPointLogs('ani'));
  // SEARCH on member_id means that an index leads to the rows; reading the whole table would show
  // as SCAN.
  expect(step).toMatch(/^SEARCH .*\(member_id=\?\)$/);
});
