/*
 * Finds, lists, registers and edits loyalty members, whose rows are read together with their tier.
 * Registration and edits bring the typed values into their stored form, run the same field checks
 * and make sure that no other member of the outlet holds the phone number, all before the write.
 * The audit entry follows the write and is not waited for.
 */
import { logAction } from '@/db/audit';
import { getFirst, query, runBatch } from '@/db/database';
import type { Tables } from '@/db/rows';
import { insertRow, updateRow } from '@/db/statements';
import { phoneSpellings, withoutBlanks } from '@/lib/people/phone-field';
import { nowIso } from '@/lib/time';
import { newId } from '@/lib/uuid';
import { hearNewsFirst } from '@/services/central/hear-news';
import { getLoyaltyTiers, type LoyaltyTier } from './loyalty.service';

/** A member with its tier, whose fields are empty when it has none. */
export type LoyaltyMemberRow = Tables['loyalty_members'] & {
  tier_name: string | null;
  tier_color: string | null;
  tier_order: number | null;
};

export interface MemberValues {
  name: string;
  phone: string;
  nik?: string | null;
  /**
   * Year, month and day as 1990-06-10; an empty text is stored as null.
   */
  birthDate?: string | null;
}

export interface MemberFilter {
  search?: string;
  tierId?: string;
  limit?: number;
  offset?: number;
}

/**
 * The left join keeps members without a tier, with null in the three tier fields. Each reader adds
 * its own WHERE to this text.
 */
const MEMBER = `SELECT m.*, t.name AS tier_name, t.color AS tier_color, t.tier_order
  FROM loyalty_members m LEFT JOIN loyalty_tiers t ON t.id = m.tier_id`;

/** However the number is typed: with blanks and dashes, or with the code of the country. */
export async function findMemberByPhone(outletId: string, typed: string): Promise<LoyaltyMemberRow | null> {
  const phone = withoutBlanks(typed);
  if (!phone) return null;
  const spellings = phoneSpellings(phone);
  // There is one placeholder for each spelling. The comparison in ORDER BY is 1 for the number
  // exactly as typed and 0 for the others, so LIMIT 1 prefers the exact match when several
  // spellings are stored.
  return getFirst(
    `${MEMBER} WHERE m.outlet_id = ? AND m.phone IN (${spellings.map(() => '?').join(', ')})
     ORDER BY m.phone = ? DESC LIMIT 1`,
    [outletId, ...spellings, phone],
  );
}

export async function findMemberByNik(outletId: string, typed: string): Promise<LoyaltyMemberRow | null> {
  const nik = typed.trim();
  return nik ? getFirst(`${MEMBER} WHERE m.outlet_id = ? AND m.nik = ?`, [outletId, nik]) : null;
}

export async function findMemberByPhoneOrNik(
  outletId: string,
  typed: string,
): Promise<LoyaltyMemberRow | null> {
  const text = typed.trim();
  if (!text) return null;
  // The NIK is tried only when no phone number matches, so a member found by phone wins.
  return (await findMemberByPhone(outletId, text)) ?? findMemberByNik(outletId, text);
}

export function getMemberById(id: string): Promise<LoyaltyMemberRow | null> {
  return getFirst(`${MEMBER} WHERE m.id = ?`, [id]);
}

/** Of a member whom the counter has found before. Meanwhile the server may have known them under another id. */
export async function currentMemberId(found: LoyaltyMemberRow): Promise<string> {
  // The id is tried first, then the phone number within the same outlet, which still finds the
  // member if the id has changed. With neither, the caller gets an error and not an id that leads
  // to no row.
  const member = (await getMemberById(found.id)) ?? (await findMemberByPhone(found.outlet_id, found.phone));
  if (member) return member.id;
  throw new Error(`Member ${found.name} sudah tidak terdaftar. Lepas member itu, lalu bayar lagi.`);
}

/** Most points first. */
export function searchLoyaltyMembers(
  outletId: string,
  { search, tierId, limit = 50, offset = 0 }: MemberFilter = {},
): Promise<LoyaltyMemberRow[]> {
  const like = (text = '') => `%${text}%`;
  // The name is searched as typed, but phone and NIK without blanks and dashes: "0877-0000" looks
  // for "%08770000%". Without a search text the pattern is "%%", which any name matches, so
  // members without a NIK stay in the list.
  const number = like(withoutBlanks(search ?? ''));
  // Without a tier, COALESCE compares tier_id with itself. IS holds for two nulls where = would
  // not, so members without a tier are listed too.
  return query(
    `${MEMBER} WHERE m.outlet_id = ? AND (m.name LIKE ? OR m.phone LIKE ? OR m.nik LIKE ?)
       AND m.tier_id IS COALESCE(?, m.tier_id)
     ORDER BY m.total_points DESC LIMIT ? OFFSET ?`,
    [outletId, like(search), number, number, tierId ?? null, limit, offset],
  );
}

/** The newest first. */
export function getMemberPointLogs(memberId: string): Promise<Tables['loyalty_point_logs'][]> {
  return query('SELECT * FROM loyalty_point_logs WHERE member_id = ? ORDER BY created_at DESC LIMIT 50', [
    memberId,
  ]);
}

export async function createLoyaltyMember(
  outletId: string,
  values: MemberValues,
  userId: string,
): Promise<LoyaltyMemberRow> {
  const member = {
    name: values.name.trim(),
    phone: withoutBlanks(values.phone),
    nik: values.nik?.trim() || null,
    birth_date: values.birthDate || null,
  };
  // The form is checked before the two lookups, so those run only for a well-formed number and
  // NIK.
  assertMemberFields(member);
  await assertPhoneFree(outletId, member.phone);
  const namesake = member.nik ? await findMemberByNik(outletId, member.nik) : null;
  if (namesake) throw new Error(`NIK tersebut sudah terdaftar atas nama ${namesake.name}.`);

  const id = newId();
  // The tier is null when the outlet has no tiers yet.
  await runBatch([
    insertRow('loyalty_members', {
      id,
      outlet_id: outletId,
      ...member,
      tier_id: startingTier(await getLoyaltyTiers(outletId))?.id ?? null,
      total_points: 0,
      total_spend: 0,
      visit_count: 0,
      is_active: 1,
      joined_at: nowIso(),
    }),
  ]);
  void logAction({
    category: 'setting',
    action: 'register_loyalty_member',
    userId,
    detail: { memberId: id, phone: member.phone },
  });
  // Read back so that the caller gets the joined tier fields as well as the stored columns.
  return (await getMemberById(id))!;
}

/** Writes the fields that are given, by the rules of registration. A birth date of null clears it. */
export async function updateLoyaltyMember(
  id: string,
  changes: { name?: string; phone?: string; birthDate?: string | null },
  userId: string,
): Promise<void> {
  // Undefined marks a field that was not given. An empty name stays an empty text, which the check
  // below refuses, while an empty birth date turns into null and clears the column.
  const fields = {
    name: changes.name?.trim(),
    phone: changes.phone === undefined ? undefined : withoutBlanks(changes.phone),
    birth_date: changes.birthDate === undefined ? undefined : changes.birthDate || null,
  };
  if (Object.values(fields).every((value) => value === undefined)) return;
  // The whole row is sent: it should hold what others have changed of it.
  await hearNewsFirst();
  assertMemberFields(fields);
  if (fields.phone !== undefined) {
    const stored = await getMemberById(id);
    // The member's own id is passed along, so that sending the unchanged number again is not taken
    // for a duplicate.
    if (stored) await assertPhoneFree(stored.outlet_id, fields.phone, id);
  }
  await runBatch([updateRow('loyalty_members', id, { ...fields })]);
  void logAction({
    category: 'setting',
    action: 'update_loyalty_member',
    userId,
    detail: { memberId: id },
  });
}

/** Fields left undefined are not judged. */
function assertMemberFields(member: {
  name?: string;
  phone?: string;
  nik?: string | null;
  birth_date?: string | null;
}): void {
  if (member.name === '') throw new Error('Nama member wajib diisi.');
  // Digits only, so "+6281200001111" is refused here although a lookup accepts the country code.
  if (member.phone !== undefined && !/^\d{8,15}$/.test(member.phone)) {
    throw new Error('Nomor HP harus berupa 8–15 digit angka.');
  }
  if (member.nik && !/^\d{16}$/.test(member.nik)) throw new Error('NIK harus 16 digit angka.');
  if (member.birth_date && !/^\d{4}-\d\d-\d\d$/.test(member.birth_date)) {
    throw new Error('Tanggal lahir tidak valid.');
  }
}

async function assertPhoneFree(outletId: string, phone: string, ownId?: string): Promise<void> {
  // The lookup covers the other spellings of the number, so the same phone written another way
  // counts as taken.
  const holder = await findMemberByPhone(outletId, phone);
  if (holder && holder.id !== ownId) throw new Error(`Nomor HP ${phone} sudah terdaftar sebagai member.`);
}

function startingTier(tiers: readonly LoyaltyTier[]): LoyaltyTier | undefined {
  // Looks for a threshold of 0 points whatever the programme's basis is, and falls back to the
  // first of the list. With no tiers the result is undefined.
  return tiers.find((tier) => tier.min_points === 0) ?? tiers[0];
}
