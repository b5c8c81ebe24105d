import { formatRupiah } from '@/lib/money/money';
import { computeLoyaltyDiscount } from '@/lib/people/loyalty-rules';
import type { Find } from './notices';
import type { PulledRow } from '@/sync/ground/statement';

const CLAIM_COLUMNS = ['id', 'member_id', 'claim_year', 'order_id', 'claimed_at'];

interface BirthdaySale {
  id: string;
  name: string;
  number: string;
  base: number;
  given: number;
  percent: number;
  cap: number;
  cashier: string;
}

/** What the later of two birthday discounts took off beyond the member's everyday one. */
export const doubledBirthdays =
  (claims: readonly PulledRow[]): Find =>
  async (read, since) => {
    if (claims.length === 0) return [];
    const rows = await read<BirthdaySale>(
      `WITH pusat AS (SELECT json_extract(value, '$[0]') AS id, json_extract(value, '$[1]') AS member_id,
         json_extract(value, '$[2]') AS claim_year, json_extract(value, '$[3]') AS order_id,
         json_extract(value, '$[4]') AS claimed_at FROM json_each(?))
       SELECT nota.id, member.name, nota.local_order_number AS number, nota.subtotal - nota.discount_amount AS base,
         nota.loyalty_discount_amount AS given, COALESCE(users.name, 'Kasir') AS cashier,
         COALESCE(tier.discount_pct, 0) AS percent, COALESCE(tier.discount_cap, 0) AS cap
       FROM pusat JOIN loyalty_birthday_claims AS sini USING (member_id, claim_year)
       JOIN orders AS nota ON nota.id = IIF(
         (pusat.claimed_at, pusat.id) > (sini.claimed_at, sini.id), pusat.order_id, sini.order_id)
       JOIN orders AS lain ON lain.id IN (pusat.order_id, sini.order_id) AND lain.id <> nota.id
       JOIN loyalty_members AS member ON member.id = sini.member_id
       LEFT JOIN loyalty_tiers AS tier ON tier.id = member.tier_id LEFT JOIN shifts ON shifts.id = nota.shift_id
       LEFT JOIN users ON users.id = COALESCE(shifts.user_id, nota.user_id)
       WHERE pusat.claimed_at > ? AND nota.status = 'paid' AND lain.status = 'paid'`,
      [JSON.stringify(claims.map((row) => CLAIM_COLUMNS.map((column) => row[column] ?? null))), since],
    );
    return rows.flatMap(({ id, name, number, base, given, cashier, percent, cap }) => {
      const everyday = computeLoyaltyDiscount(base, percent, cap);
      // Members get the better of the two: where the everyday one is better now, they have only risen since.
      const over = everyday > given ? given : given - everyday;
      if (over <= 0) return [];
      return {
        id,
        judul: 'Diskon ulang tahun dipakai dua kali',
        pesan: `Diskon ulang tahun ${name} di nota ${number} sudah dipakai di tablet lain. ${cashier}, tagih kekurangannya ${formatRupiah(over)} bila tamunya masih ada.`,
      };
    });
  };
