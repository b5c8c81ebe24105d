/*
 * Holds the state behind the loyalty settings: reads the stored programme and tiers, lays the
 * owner's unsaved edits over them and saves both. Edits are kept apart from the stored values, so
 * a refetch still updates the fields the owner hasn't touched. A save checks the form, writes the
 * programme, then the tiers, and last clears the edits and shows a toast. Callers have to wait for
 * isReady before they allow a save.
 */
import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { showToast } from '@/components/ui/Toast';
import { useSave } from '@/components/use-save';
import { hasChanges } from '@/lib/changed-fields';
import {
  DEFAULT_LOYALTY_TIERS,
  thresholdField,
  TIER_BASIS_TEXT,
  type TierForm,
} from '@/lib/people/loyalty-form';
import { tierBasisOf, type TierBasis } from '@/lib/people/loyalty-rules';
import { waitingText, waitsForOwner } from '@/services/central/owner-decides';
import { loyaltyProgramQuery, loyaltyTiersQuery } from '@/services/customers/loyalty.queries';
import {
  saveLoyaltyProgram,
  saveLoyaltyTiers,
  type LoyaltyProgram,
} from '@/services/customers/loyalty.service';
import { useAuthStore } from '@/stores/auth.store';

interface ProgramForm {
  name: string;
  /** Rupiah for one point, as typed. */
  ratio: string;
  /**
   * The rate that is saved; ratio is the text shown for it. Typing 10000 gives 1 / 10000 = 0.0001.
   */
  pointsPerRupiah: number;
  months: string;
  basis: TierBasis;
}

/** The stored programme, and over it what the owner has changed. */
export function useLoyaltySettings(outletId: string) {
  const userId = useAuthStore((state) => state.currentUser?.id ?? '');
  const program = useQuery({ ...loyaltyProgramQuery(outletId), enabled: outletId !== '' });
  const stored = useQuery({ ...loyaltyTiersQuery(outletId), enabled: outletId !== '' });
  const [changes, setChanges] = useState<Partial<ProgramForm>>({});
  // Null means untouched. Once set, it counts as a change even if it equals the stored tiers.
  const [editedTiers, setTiers] = useState<readonly TierForm[] | null>(null);
  const before = storedForm(program.data ?? null);
  const form = { ...before, ...changes };
  // An outlet with no stored tiers starts from the defaults, and a save then writes them.
  const tiers = editedTiers ?? (stored.data?.length ? stored.data : DEFAULT_LOYALTY_TIERS);

  const isChanged = editedTiers !== null || hasChanges(before, form);

  const saving = useSave(
    async () => {
      const name = form.name.trim();
      if (!name) throw new Error('Nama program tidak boleh kosong.');
      // Written as a negation so that NaN is refused as well as 0, which changeRatio stores for
      // empty or invalid text.
      if (!(form.pointsPerRupiah > 0)) {
        throw new Error('Isi Rasio Poin: berapa rupiah belanja untuk 1 poin.');
      }
      if ((tiers[0]?.[thresholdField(form.basis)] ?? 0) !== 0) {
        throw new Error(`Tier pertama harus dimulai dari 0 ${TIER_BASIS_TEXT[form.basis].unit}.`);
      }
      const values = {
        programName: name,
        pointsPerRupiah: form.pointsPerRupiah,
        inactivityMonths: Number(form.months),
        tierBasis: form.basis,
      };
      await saveLoyaltyProgram(outletId, values, userId);
      await saveLoyaltyTiers(outletId, tiers, userId);
      return isChanged && (await waitsForOwner('loyalty_programs', program.data?.id))
        ? waitingText(name)
        : 'Pengaturan loyalty berhasil disimpan.';
    },
    {
      onDone: (said) => {
        setChanges({});
        setTiers(null);
        showToast(said);
      },
    },
  );
  return {
    read: [program, stored] as const,
    // Saved before both were read, the samples would replace the stored programme.
    isReady: program.isSuccess && stored.isSuccess,
    form,
    isChanged,
    // The inner before is the pending changes, not the stored form, so successive edits add up.
    change: (next: Partial<ProgramForm>) => setChanges((before) => ({ ...before, ...next })),
    changeRatio: (ratio: string) => {
      const rupiah = Number(ratio);
      setChanges((before) => ({ ...before, ratio, pointsPerRupiah: rupiah > 0 ? 1 / rupiah : 0 }));
    },
    tiers,
    setTiers,
    saving,
  };
}

function storedForm(program: LoyaltyProgram | null): ProgramForm {
  // Without a programme, 0.0001 means one point for 10000 rupiah. A stored 0.0003 shows as 3333,
  // since 1 / 0.0003 is 3333.33, while the rate stays 0.0003. A rate of 0 leaves the ratio empty.
  const rate = program?.points_per_rupiah ?? 0.0001;
  return {
    name: program?.program_name ?? 'Member Club',
    ratio: rate > 0 ? String(Math.round(1 / rate)) : '',
    // The rounded text is only shown: saving it untouched must not change the rate.
    pointsPerRupiah: rate,
    months: String(program?.inactivity_months ?? 12),
    basis: tierBasisOf(program),
  };
}
