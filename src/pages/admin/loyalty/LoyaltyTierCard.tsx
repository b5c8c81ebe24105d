import { ChevronDown } from 'lucide-react';
import { useState } from 'react';
import { Button } from '@/components/ui/Button';
import { IconButton } from '@/components/ui/IconButton';
import { NumberField } from '@/components/ui/NumberField';
import { RupiahInput } from '@/components/ui/RupiahInput';
import { TextField } from '@/components/ui/TextField';
import { formatRupiah } from '@/lib/money/money';
import { thresholdField, TIER_BASIS_TEXT, TIER_COLORS, type TierForm } from '@/lib/people/loyalty-form';
import { computeLoyaltyDiscount, type TierBasis } from '@/lib/people/loyalty-rules';

interface TierCardProps {
  tier: TierForm;
  place: number;
  isOnly: boolean;
  basis: TierBasis;
  onChange: (changes: Partial<TierForm>) => void;
  onRemove: () => void;
}

export function LoyaltyTierCard({ tier, place, isOnly, basis, onChange, onRemove }: TierCardProps) {
  const [isOpen, setOpen] = useState(true);
  return (
    <section
      className="rounded-kartu border-l-4 bg-kertas p-4"
      style={{ borderLeftColor: tier.color }}
      aria-label={tier.name || `Tier ${place + 1}`}
    >
      <header className="flex items-center gap-3">
        <div className="min-w-0 flex-1">
          <h2 className="truncate text-judul font-tebal">{tier.name || `Tier ${place + 1}`}</h2>
          <p className="text-label text-tinta-2">
            {place === 0 ? 'Semua member baru' : entryText(tier, basis)}
          </p>
        </div>
        {!isOnly && (
          <Button kind="polos" size="sedang" onClick={onRemove}>
            Hapus
          </Button>
        )}
        <IconButton
          label={isOpen ? 'Ciutkan' : 'Buka'}
          icon={<ChevronDown className={isOpen ? 'rotate-180' : ''} />}
          onClick={() => setOpen(!isOpen)}
        />
      </header>
      {isOpen && <TierFields tier={tier} place={place} basis={basis} onChange={onChange} />}
    </section>
  );
}

function TierFields({
  tier,
  place,
  basis,
  onChange,
}: Pick<TierCardProps, 'tier' | 'place' | 'basis' | 'onChange'>) {
  const example = computeLoyaltyDiscount(100_000, tier.discount_pct, tier.discount_cap);
  return (
    <div className="mt-4 flex flex-col gap-4">
      <TextField label="Nama Tier" value={tier.name} onChange={(name) => onChange({ name })} />
      <div role="group" aria-label="Warna" className="flex flex-wrap gap-2">
        {TIER_COLORS.map(({ name, color }) => (
          <button
            key={color}
            type="button"
            aria-label={name}
            aria-pressed={tier.color === color}
            onClick={() => onChange({ color })}
            className={`size-12 rounded-bulat border-4 ${tier.color === color ? 'border-pilih' : 'border-kertas'}`}
            style={{ backgroundColor: color }}
          />
        ))}
      </div>
      {place > 0 && <ThresholdField tier={tier} basis={basis} onChange={onChange} />}
      <div className="grid grid-cols-2 gap-4">
        <p className="col-span-2 font-tebal">Diskon Tier (setiap transaksi)</p>
        <DecimalField
          label="Persen Diskon"
          unit="%"
          value={tier.discount_pct}
          onChange={(discount_pct) => onChange({ discount_pct })}
        />
        <RupiahInput
          label="Maks Diskon"
          hint="0 = tidak ada batas"
          value={tier.discount_cap}
          onChange={(digits) => onChange({ discount_cap: Number(digits) })}
        />
        {tier.discount_pct > 0 && (
          <p className="col-span-2 text-label text-tinta-2">
            Belanja Rp 100.000 → diskon {formatRupiah(example)}
          </p>
        )}
        <p className="col-span-2 font-tebal">🎂 Birthday Reward</p>
        <DecimalField
          label="Persen Diskon"
          unit="%"
          value={tier.birthday_discount_pct}
          onChange={(birthday_discount_pct) => onChange({ birthday_discount_pct })}
        />
        <RupiahInput
          label="Maks Diskon"
          value={tier.birthday_discount_cap}
          onChange={(digits) => onChange({ birthday_discount_cap: Number(digits) })}
        />
        <div className="col-span-2">
          <NumberField
            whole
            label="Berlaku berapa hari sebelum/saat ulang tahun"
            unit="hari"
            value={String(tier.birthday_window_days)}
            onChange={(typed) => onChange({ birthday_window_days: Number(typed) })}
          />
        </div>
      </div>
    </div>
  );
}

function ThresholdField({ tier, basis, onChange }: Pick<TierCardProps, 'tier' | 'basis' | 'onChange'>) {
  const field = thresholdField(basis);
  const label = `Minimal ${TIER_BASIS_TEXT[basis].title} Masuk Tier`;
  const set = (typed: string) => onChange({ [field]: Number(typed) });
  return basis === 'spend' ? (
    <RupiahInput label={label} value={tier[field]} onChange={set} />
  ) : (
    <NumberField
      whole
      label={label}
      unit={basis === 'visits' ? 'kali' : 'poin'}
      value={String(tier[field])}
      onChange={set}
    />
  );
}

/** Holds what is typed: "2," is on its way to "2,5". */
function DecimalField({
  value,
  onChange,
  ...field
}: {
  label: string;
  unit: string;
  value: number;
  onChange: (value: number) => void;
}) {
  const [typed, setTyped] = useState<string | null>(null);
  const numberOf = (text: string) => Number(text.replace(',', '.'));
  return (
    <NumberField
      {...field}
      // The tiers move up when one is removed, and this field is then another's.
      value={typed !== null && Object.is(numberOf(typed), value) ? typed : String(value).replace('.', ',')}
      onChange={(text) => {
        setTyped(text);
        onChange(numberOf(text));
      }}
    />
  );
}

function entryText(tier: TierForm, basis: TierBasis): string {
  if (basis === 'spend') return `≥ ${formatRupiah(tier.min_spend)} belanja`;
  const least = tier[thresholdField(basis)].toLocaleString('id-ID');
  return `≥ ${least} ${basis === 'visits' ? 'kunjungan' : 'poin'}`;
}
