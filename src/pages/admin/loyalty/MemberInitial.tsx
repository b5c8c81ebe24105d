/*
 * Shows a loyalty member in a list: a round initial on the tier's colour, and the tier's name in a
 * shade fitted to the theme.
 */
import { NO_TIER_COLOR } from '@/lib/people/loyalty-form';
import type { LoyaltyMemberRow } from '@/services/customers/loyalty-members';
import { readableColorForTheme, useThemeStore } from '@/stores/theme.store';

/** A member by the first letter, in the colour of the tier. */
export function MemberInitial({ name, color }: { name: string; color: string | null }) {
  return (
    <span
      aria-hidden
      className="grid size-11 shrink-0 place-items-center rounded-bulat text-judul font-tebal text-black"
      style={{ backgroundColor: color ?? NO_TIER_COLOR }}
    >
      {name.trim().charAt(0).toUpperCase() || '?'}
    </span>
  );
}

/**
 * The tier colour is used only when both name and colour are set, so the dash of a member without
 * a tier keeps the inherited text colour.
 */
export function TierName({ member: { tier_name: name, tier_color: color } }: { member: LoyaltyMemberRow }) {
  const theme = useThemeStore((state) => state.tampil);
  return (
    <span
      className="block text-label font-tegas"
      style={name && color ? { color: readableColorForTheme(color, theme) } : undefined}
    >
      {name ?? '—'}
    </span>
  );
}
