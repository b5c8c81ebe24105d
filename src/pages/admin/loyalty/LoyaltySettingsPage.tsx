import { Plus, Users } from 'lucide-react';
import { useNavigate } from 'react-router';
import { leaveScreen } from '@/components/leave-screen';
import { QueryView } from '@/components/QueryView';
import { Button } from '@/components/ui/Button';
import { Notice } from '@/components/ui/Notice';
import { NumberField } from '@/components/ui/NumberField';
import { Panel } from '@/components/ui/Panel';
import { RupiahInput } from '@/components/ui/RupiahInput';
import { SaveBar } from '@/components/ui/SaveBar';
import { Screen } from '@/components/ui/Screen';
import { SegmentedChoice } from '@/components/ui/SegmentedChoice';
import { TextField } from '@/components/ui/TextField';
import { MAX_TIERS, TIER_BASIS_TEXT, withNextTier, withoutTier } from '@/lib/people/loyalty-form';
import { formatRupiah } from '@/lib/money/money';
import type { TierBasis } from '@/lib/people/loyalty-rules';
import { pathOf } from '@/lib/shell/screens';
import { useAppStore } from '@/stores/app.store';
import { LoyaltyTierCard } from './LoyaltyTierCard';
import { useLoyaltySettings } from './use-loyalty-settings';

const BASES = (['points', 'spend', 'visits'] as const).map((id) => ({
  id,
  label: TIER_BASIS_TEXT[id].title,
}));

/** How guests earn points, and what their tiers bring them. */
export function LoyaltySettingsPage() {
  const navigate = useNavigate();
  const outletId = useAppStore((state) => state.outlet?.id ?? '');
  const { read, isReady, form, isChanged, change, changeRatio, tiers, setTiers, saving } =
    useLoyaltySettings(outletId);
  const { basis } = form;
  return (
    <Screen
      ownerDecides
      subtitle="Pengaturan poin dan tingkat member"
      aside={
        <Button
          size="sedang"
          icon={<Users className="size-5" />}
          onClick={() => leaveScreen(() => void navigate(pathOf('members')))}
        >
          Data Member
        </Button>
      }
      footer={
        <SaveBar
          label="Simpan Pengaturan"
          disabled={!isReady}
          unsaved={isChanged}
          busy={saving.busy}
          error={saving.error}
          save={() => saving.save()}
        />
      }
    >
      <QueryView query={read}>
        {() => (
          <>
            <Panel title="Pengaturan Program" className="flex flex-col gap-4">
              <TextField
                label="Nama Program"
                placeholder="contoh: Sorvena Club"
                value={form.name}
                onChange={(name) => change({ name })}
              />
              <div>
                <p className="mb-1 text-label text-tinta-2">Dasar Kenaikan Tingkatan</p>
                <SegmentedChoice<TierBasis>
                  label="Dasar Kenaikan Tingkatan"
                  options={BASES}
                  value={basis}
                  onChange={(next) => change({ basis: next })}
                />
                <p className="mt-1 text-label text-tinta-2">{TIER_BASIS_TEXT[basis].explanation}</p>
              </div>
              {basis !== 'points' && (
                <Notice tone="awas">
                  Poin tetap terkumpul dan tetap tampil, tapi tidak lagi menentukan tingkatan. Mengubah
                  pilihan ini langsung menghitung ulang tingkatan seluruh member.
                </Notice>
              )}
              <div className="grid gap-4 tegak:grid-cols-2">
                <RupiahInput
                  label="Rasio Poin (rupiah = 1 poin)"
                  value={form.ratio}
                  onChange={changeRatio}
                  hint={form.pointsPerRupiah > 0 && `${formatRupiah(Number(form.ratio))} belanja = 1 poin`}
                />
                <NumberField
                  whole
                  label="Beku Akun Setelah"
                  unit="bulan tidak transaksi"
                  value={form.months}
                  onChange={(months) => change({ months })}
                />
              </div>
            </Panel>
            {tiers.map((tier, place) => (
              <LoyaltyTierCard
                key={tier.id ?? `baru-${tier.tier_order}`}
                tier={tier}
                place={place}
                isOnly={tiers.length === 1}
                basis={basis}
                onChange={(changes) =>
                  setTiers(tiers.map((one, at) => (at === place ? { ...one, ...changes } : one)))
                }
                onRemove={() => setTiers(withoutTier(tiers, place))}
              />
            ))}
            <Button
              icon={<Plus className="size-5" />}
              disabled={tiers.length >= MAX_TIERS}
              onClick={() => setTiers(withNextTier(tiers))}
            >
              Tambah Tier
            </Button>
          </>
        )}
      </QueryView>
    </Screen>
  );
}
