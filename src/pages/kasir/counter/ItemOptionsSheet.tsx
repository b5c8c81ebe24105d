import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { QueryView } from '@/components/QueryView';
import { Amount } from '@/components/ui/Amount';
import { BottomSheet } from '@/components/ui/BottomSheet';
import { Button } from '@/components/ui/Button';
import { ChoiceRow } from '@/components/ui/ChoiceRow';
import { Stepper } from '@/components/ui/Stepper';
import { TextField } from '@/components/ui/TextField';
import { unitPriceWithModifiers, type ChosenModifier } from '@/lib/order/cart-line';
import {
  chosenModifiers,
  modifierGroupHint,
  modifierRefusal,
  toggleOption,
  type ModifierGroupWithOptions,
} from '@/lib/menu/modifier-choice';
import { isSoldByMeasure, parseQuantityText, priceTimesQty } from '@/lib/money/quantity';
import { itemModifiersQuery, itemVariantsQuery, type MenuItem } from '@/services/menu/sale-menu.queries';

export interface ChosenOptions {
  variant: { id: string; name: string; price: number } | null;
  modifiers: ChosenModifier[];
  quantity: number;
  notes: string;
}

export function ItemOptionsSheet({
  item,
  priceOf,
  onCancel,
  onConfirm,
}: {
  item: MenuItem;
  /** Of one unit before its options. */
  priceOf: (variant: ChosenOptions['variant']) => number;
  onCancel: () => void;
  onConfirm: (chosen: ChosenOptions) => void;
}) {
  const variants = useQuery(itemVariantsQuery(item.id));
  const groups = useQuery(itemModifiersQuery(item.id));
  const [variantId, setVariantId] = useState<string | null>(null);
  const [options, setOptions] = useState<Record<string, readonly string[]>>({});
  const [notes, setNotes] = useState('');
  const [count, setCount] = useState(1);
  const [measure, setMeasure] = useState('');

  const isKnown = variants.data !== undefined && groups.data !== undefined;
  const isMeasured = isSoldByMeasure(item);
  const parsed = parseQuantityText(measure);
  const measured = 'mili' in parsed ? parsed.mili / 1000 : 0;
  const quantity = isMeasured ? measured : count;
  const variant = variants.data?.find(({ id }) => id === variantId) ?? null;
  const modifiers = chosenModifiers(groups.data ?? [], options);
  const unitPrice = unitPriceWithModifiers(priceOf(variant), modifiers);
  const refusal = modifierRefusal(groups.data ?? [], options);
  const hasChoices = Boolean(variants.data?.length || groups.data?.length);

  return (
    <BottomSheet
      data-uji="opsi-menu"
      title={item.name}
      subtitle={hasChoices ? 'Pilih variasi & tambahan' : 'Pilih jumlah & catatan'}
      onClose={onCancel}
      footer={
        <div className="flex flex-col gap-2">
          {refusal && <p className="text-label font-tegas text-awas rendah:hidden">{refusal}</p>}
          <div className="flex gap-3">
            {!isMeasured && <Stepper canType label="jumlah" value={count} onChange={setCount} tall />}
            <Button
              kind="aksi"
              className="min-w-0 flex-1 flex-col gap-0!"
              disabled={!isKnown || refusal !== null || quantity <= 0}
              onClick={() => onConfirm({ variant, modifiers, quantity, notes })}
            >
              <span className="text-label">Tambah ke Cart</span>
              <Amount value={priceTimesQty(unitPrice, quantity)} className="font-tebal" />
            </Button>
          </div>
        </div>
      }
    >
      <QueryView query={[variants, groups]}>
        {() => (
          <div className="grid gap-x-6 gap-y-5 tegak:grid-cols-2">
            {isMeasured && (
              <TextField
                label={`Jumlah dalam ${item.satuan_jual}`}
                inputMode="decimal"
                example="2,5"
                autoFocus
                value={measure}
                onChange={setMeasure}
                after={item.satuan_jual}
                error={measure.trim() && 'pesan' in parsed ? parsed.pesan : null}
              />
            )}
            {variants.data && variants.data.length > 0 && (
              <Section title="Varian" hint="Opsional — harga varian menggantikan harga normal">
                <ChoiceRow
                  kind="radio"
                  checked={variantId === null}
                  onSelect={() => setVariantId(null)}
                  detail={<Amount value={priceOf(null)} />}
                >
                  Standar
                </ChoiceRow>
                {variants.data.map(({ id, name, price }) => (
                  <ChoiceRow
                    key={id}
                    kind="radio"
                    checked={variantId === id}
                    onSelect={() => setVariantId(id)}
                    detail={<Amount value={price} />}
                  >
                    {name}
                  </ChoiceRow>
                ))}
              </Section>
            )}
            {groups.data?.map((group) => (
              <ModifierGroup
                key={group.id}
                group={group}
                chosen={options[group.id] ?? []}
                onChange={(chosen) => setOptions((before) => ({ ...before, [group.id]: chosen }))}
              />
            ))}
            {!hasChoices && <p className="text-tinta-2">Item ini tidak punya pilihan tambahan.</p>}
            <Section title="Catatan (opsional)">
              <TextField
                label="Catatan"
                hideLabel
                example="tidak pedas, tanpa bawang..."
                value={notes}
                onChange={setNotes}
              />
            </Section>
          </div>
        )}
      </QueryView>
    </BottomSheet>
  );
}

function ModifierGroup({
  group,
  chosen,
  onChange,
}: {
  group: ModifierGroupWithOptions;
  chosen: readonly string[];
  onChange: (chosen: readonly string[]) => void;
}) {
  return (
    <Section title={group.name} hint={modifierGroupHint(group)}>
      {group.options.map(({ id, name, price }) => (
        <ChoiceRow
          key={id}
          kind={group.max_select === 1 ? 'radio' : 'checkbox'}
          checked={chosen.includes(id)}
          onSelect={() => onChange(toggleOption(group, chosen, id))}
          detail={
            price > 0 ? (
              <Amount value={price} plus />
            ) : (
              <span className="text-label font-biasa text-tinta-2">Gratis</span>
            )
          }
        >
          {name}
        </ChoiceRow>
      ))}
    </Section>
  );
}

function Section({ title, hint, children }: { title: string; hint?: string; children: React.ReactNode }) {
  return (
    <section className="flex min-w-0 flex-col gap-2">
      <header>
        <h3 className="font-tebal">{title}</h3>
        {hint && <p className="text-kecil text-tinta-2">{hint}</p>}
      </header>
      {children}
    </section>
  );
}
