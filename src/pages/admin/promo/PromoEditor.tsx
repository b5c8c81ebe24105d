/*
 * Creates or edits a promotion. `formOf` turns a stored row, or null for a new one, into text
 * fields, the parts of the form change those through one `change` function, and `inputOf` turns
 * them back into numbers and nulls on saving. The chosen type decides which fields are shown, not
 * which are sent. A field added to the form therefore needs a place in both conversions.
 */
import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { ChoiceRow } from '@/components/ui/ChoiceRow';
import { DateField } from '@/components/ui/DateField';
import { FormSheet } from '@/components/ui/FormSheet';
import { NumberField } from '@/components/ui/NumberField';
import { RupiahInput } from '@/components/ui/RupiahInput';
import { SegmentedChoice } from '@/components/ui/SegmentedChoice';
import { SelectField } from '@/components/ui/SelectField';
import { TextField } from '@/components/ui/TextField';
import { TimeField } from '@/components/ui/TimeField';
import { useSave } from '@/components/use-save';
import type { Tables } from '@/db/rows';
import { promoItemsQuery } from '@/services/customers/promo.queries';
import type { PromotionInput } from '@/services/customers/promo-rules';
import { createPromotion, updatePromotion } from '@/services/customers/promo.service';
import { allCategoriesQuery } from '@/services/menu/menu.queries';
import { giftTerms } from './gift-terms';
import { PROMO_TYPES } from './promo-types';

const VALUE_TYPES = [
  { id: 'percent', label: 'Persen (%)' },
  { id: 'nominal', label: 'Nominal (Rp)' },
] as const;

/** Everything as it is typed. What the chosen type hides keeps its value. */
type Form = ReturnType<typeof formOf>;

export function PromoEditor({
  promotion,
  onClose,
}: {
  promotion: Tables['promotions'] | null;
  onClose: () => void;
}) {
  // Read once at mount. Another `promotion` passed to a mounted editor would not refill the
  // fields, so the caller has to unmount it in between or give it a key.
  const [form, setForm] = useState(() => formOf(promotion));
  // Merges into the latest state rather than the rendered one, so two changes in the same event
  // both survive.
  const change = (changes: Partial<Form>) => setForm((before) => ({ ...before, ...changes }));
  const saving = useSave(
    async () => {
      // Thrown inside the save so that the sentence reaches the user through `saving`, like a
      // failure of the service. A name of spaces alone counts as empty.
      if (!form.name.trim()) throw new Error('Nama wajib diisi.');
      const input = inputOf(form);
      if (promotion) await updatePromotion(promotion.id, input);
      else await createPromotion(input);
    },
    { onDone: onClose },
  );
  const isGift = form.type === 'buy_x_get_y';
  return (
    <FormSheet title={promotion ? 'Edit Promo' : 'Tambah Promo'} saving={saving} onClose={onClose}>
      <TextField label="Nama promo" value={form.name} onChange={(name) => change({ name })} />
      <SelectField
        label="Tipe"
        value={form.type}
        onChange={(type) => change({ type })}
        options={PROMO_TYPES}
      />
      {isGift ? <GiftFields form={form} change={change} /> : <ValueFields form={form} change={change} />}
      <WhenFields form={form} change={change} />
      <ChoiceRow
        kind="checkbox"
        checked={form.isActive}
        onSelect={() => change({ isActive: !form.isActive })}
      >
        Aktifkan promo
      </ChoiceRow>
    </FormSheet>
  );
}

/**
 * Shared by the three groups of fields, which hold no form state of their own; each sends just the
 * fields it changes.
 */
interface PartProps {
  form: Form;
  change: (changes: Partial<Form>) => void;
}

/**
 * Switching between percent and nominal clears the value, because the number would change its
 * meaning: a 10 typed as percent would otherwise stand there as Rp 10.
 */
function ValueFields({ form, change }: PartProps) {
  return (
    <>
      <div>
        <p className="mb-1 text-label text-tinta-2">Tipe nilai</p>
        <SegmentedChoice
          label="Tipe nilai"
          options={VALUE_TYPES}
          value={form.valueType}
          onChange={(valueType) => change({ valueType, value: '' })}
        />
      </div>
      {form.valueType === 'nominal' ? (
        <RupiahInput label="Nilai" value={form.value} onChange={(value) => change({ value })} />
      ) : (
        <NumberField label="Nilai" unit="%" value={form.value} onChange={(value) => change({ value })} />
      )}
    </>
  );
}

/**
 * The item list is empty until its query answers. An item id already in the form is kept
 * meanwhile, as nothing here resets it.
 */
function GiftFields({ form, change }: PartProps) {
  const { data: items = [] } = useQuery(promoItemsQuery);
  return (
    <>
      <div className="grid grid-cols-2 gap-4">
        <NumberField whole label="Beli (qty)" value={form.buyQty} onChange={(buyQty) => change({ buyQty })} />
        <NumberField
          whole
          label="Dapat (qty)"
          value={form.getQty}
          onChange={(getQty) => change({ getQty })}
        />
      </div>
      <SelectField
        label="Item gratis / diskon"
        value={form.getItemId}
        onChange={(getItemId) => change({ getItemId })}
        options={[{ value: '', label: '—' }, ...optionsOf(items, form.getItemId)]}
      />
      <NumberField
        label="Persen diskon item gratis (%)"
        unit="%"
        value={form.getPercent}
        onChange={(getPercent) => change({ getPercent })}
      />
    </>
  );
}

/**
 * The position is the number that gets stored, with Sunday as 0, as in JavaScript's `getDay`.
 * Reordering the names to start the week on Monday would shift the meaning of saved promotions.
 */
const DAYS = ['Min', 'Sen', 'Sel', 'Rab', 'Kam', 'Jum', 'Sab'];

/** Where and when the promotion holds. */
function WhenFields({ form, change }: PartProps) {
  const { data: items = [] } = useQuery(promoItemsQuery);
  const { data: categories = [] } = useQuery(allCategoriesQuery);
  // The others take from the bill as a whole.
  const isForDishes = form.type !== 'discount_order' && form.type !== 'voucher';
  // Splitting an empty string yields one empty entry. Returning an empty array for blanks lets
  // `flatMap` drop it, so no days gives an empty list, and `1, 3` gives `1` and `3`.
  const days = form.days.split(',').flatMap((day) => day.trim() || []);
  // Days are kept sorted, so the stored text does not depend on the order of tapping: with `1,3`
  // chosen, adding 2 gives `1,2,3`. Sorting as text is enough because the numbers have one digit.
  // Taking off the last day leaves an empty string, which `inputOf` stores as null.
  const toggleDay = (day: string) => {
    const next = days.includes(day) ? days.filter((one) => one !== day) : [...days, day];
    change({ days: next.toSorted().join(',') });
  };
  return (
    <>
      <div className="grid gap-4 tegak:grid-cols-2">
        {isForDishes && (
          <>
            <SelectField
              label="Filter kategori (opsional)"
              value={form.categoryId}
              onChange={(categoryId) => change({ categoryId })}
              options={[{ value: '', label: '— semua' }, ...optionsOf(categories, form.categoryId)]}
            />
            <SelectField
              label="Filter item (opsional)"
              value={form.itemId}
              onChange={(itemId) => change({ itemId })}
              options={[{ value: '', label: '— semua' }, ...optionsOf(items, form.itemId)]}
            />
            {form.type === 'buy_x_get_y' && (
              <p className="col-span-full text-label text-tinta-2">
                Di kasir menunya bertanda B{form.buyQty}G{form.getQty}: {giftTerms(form, items)}.
              </p>
            )}
          </>
        )}
        <DateField label="Aktif dari" value={form.from} onChange={(from) => change({ from })} />
        <DateField label="Sampai" value={form.to} onChange={(to) => change({ to })} />
        {form.type === 'time_promo' && (
          <>
            <TimeField label="Jam mulai" value={form.start} onChange={(start) => change({ start })} />
            <TimeField label="Jam selesai" value={form.end} onChange={(end) => change({ end })} />
            {endsNextDay(form) && (
              <p className="col-span-full text-label text-tinta-2">
                Pukul 00.00 sampai {form.end.replace(':', '.')} termasuk hari berikutnya. Tanggal atau hari
                itu harus ikut dipilih.
              </p>
            )}
          </>
        )}
      </div>
      <fieldset>
        <legend className="mb-1 text-label text-tinta-2">Hari aktif — kosong = semua hari</legend>
        <div className="grid grid-cols-7 gap-1">
          {DAYS.map((name, day) => {
            // The day numbers in the form are text, so the index is converted before it is
            // compared or toggled.
            const isOn = days.includes(String(day));
            return (
              <button
                key={name}
                type="button"
                aria-pressed={isOn}
                onClick={() => toggleDay(String(day))}
                className={`min-h-12 rounded-tombol text-label font-tegas ${isOn ? 'bg-pilih text-pada-pilih' : 'bg-baki'}`}
              >
                {name}
              </button>
            );
          })}
        </div>
      </fieldset>
    </>
  );
}

/** Its last hours then count for a day on which it may not hold, and guests would pay the full price from midnight on. */
function endsNextDay({ start, end, from, to, days }: Form): boolean {
  // Times compare correctly as text while they are zero-padded, hours first. From 18:00 to 02:00
  // this is true if a date or day limit is set. An end of 00:00 is excluded because no hour falls
  // on the next day, and an empty start or end gives false. Without any date or day limit the next
  // day holds as well, so there is nothing to warn about.
  return end > '00:00' && start > end && Boolean(from || to || days);
}

/** The chosen one also when it is no longer sold: the promotion keeps it until somebody changes it. */
function optionsOf(items: readonly { id: string; name: string; is_active: number }[], chosen: string) {
  // Takes items and categories alike, since it needs no more than id, name and `is_active`. An
  // empty `chosen` matches no real id and leaves the active ones.
  return items
    .filter(({ id, is_active }) => is_active === 1 || id === chosen)
    .map(({ id, name }) => ({ value: id, label: name }));
}

/**
 * The return type of this function is `Form`, so the fields and their types are defined here. A
 * new promotion starts as an active percent discount on the order.
 */
function formOf(promotion: Tables['promotions'] | null) {
  // Numbers become text with a decimal comma, as they are typed: 12.5 turns into `12,5`. Null and
  // undefined take the given default, but a stored 0 stays 0.
  const typed = (value: number | null | undefined, otherwise: number) =>
    String(value ?? otherwise).replace('.', ',');
  // Dates are cut to their first ten characters, so a time part in the row is not carried along
  // and saving writes back the day alone. The value of a new promotion starts blank instead of as
  // 0. The casts on the two types check nothing at run time.
  return {
    name: promotion?.name ?? '',
    type: (promotion?.type ?? 'discount_order') as PromotionInput['type'],
    valueType: (promotion?.value_type ?? 'percent') as PromotionInput['value_type'],
    value: promotion ? typed(promotion.value, 0) : '',
    buyQty: typed(promotion?.buy_qty, 1),
    getQty: typed(promotion?.get_qty, 1),
    getItemId: promotion?.get_item_id ?? '',
    getPercent: typed(promotion?.get_discount_pct, 100),
    categoryId: promotion?.category_id ?? '',
    itemId: promotion?.item_id ?? '',
    from: promotion?.active_from?.slice(0, 10) ?? '',
    to: promotion?.active_to?.slice(0, 10) ?? '',
    start: promotion?.active_hours_start ?? '',
    end: promotion?.active_hours_end ?? '',
    days: promotion?.active_days ?? '',
    isActive: promotion ? promotion.is_active !== 0 : true,
  };
}

/**
 * The reverse of `formOf`. Fields hidden by the chosen type are passed on too, so changing the
 * type and saving does not wipe them.
 */
function inputOf(form: Form): PromotionInput {
  // Turns `12,5` into 12.5. An empty field becomes 0, and text that is no number becomes NaN,
  // which is passed on unchecked from here.
  const number = (typed: string) => Number(typed.replace(',', '.'));
  // Empty text means not set and is stored as null. The gift percentage is tested as text, so a
  // typed `0` remains 0 while a cleared field becomes null; `formOf` shows that null as 100 when
  // the promotion is opened again.
  return {
    name: form.name,
    type: form.type,
    value_type: form.valueType,
    value: number(form.value),
    buy_qty: number(form.buyQty),
    get_qty: number(form.getQty),
    get_item_id: form.getItemId || null,
    get_discount_pct: form.getPercent ? number(form.getPercent) : null,
    category_id: form.categoryId || null,
    item_id: form.itemId || null,
    active_from: form.from || null,
    active_to: form.to || null,
    active_hours_start: form.start || null,
    active_hours_end: form.end || null,
    active_days: form.days || null,
    is_active: form.isActive,
  };
}
