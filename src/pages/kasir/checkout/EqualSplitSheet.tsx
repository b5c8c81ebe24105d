import { useState } from 'react';
import { Amount } from '@/components/ui/Amount';
import { FormSheet } from '@/components/ui/FormSheet';
import { Button } from '@/components/ui/Button';
import { Stepper } from '@/components/ui/Stepper';
import { EQUAL_SPLIT_MAX, EQUAL_SPLIT_MIN, splitEvenly } from '@/lib/money/split-payment';

export function EqualSplitSheet({
  total,
  onCancel,
  onConfirm,
  onPayPerMenu,
}: {
  total: number;
  onCancel: () => void;
  onConfirm: (people: number) => void;
  /** For bills whose dishes can be paid apart. */
  onPayPerMenu?: () => void;
}) {
  const [people, setPeople] = useState(EQUAL_SPLIT_MIN);
  return (
    <FormSheet
      isChoice
      title="Bagi rata"
      saveLabel={`Lanjut bayar ${people} orang`}
      saving={{ save: () => onConfirm(people), busy: false, error: null }}
      onClose={onCancel}
    >
      <p className="pb-4 text-tinta-2">
        Tagihan dibagi sama rata. Tiap orang membayar bagiannya sendiri dengan cara bayarnya, dan struk
        dicetak per orang.
      </p>
      <Stepper
        label="orang"
        tall
        value={people}
        min={EQUAL_SPLIT_MIN}
        max={EQUAL_SPLIT_MAX}
        onChange={setPeople}
      />
      <p className="flex justify-between pt-4 pb-2 font-tebal">
        Total
        <Amount value={total} />
      </p>
      <ol>
        {splitEvenly(total, people).map((share, index) => (
          <li key={index} className="flex justify-between border-t border-garis py-2">
            Bagian {index + 1} dari {people}
            <Amount value={share} />
          </li>
        ))}
      </ol>
      {onPayPerMenu && (
        <p className="flex flex-wrap items-center justify-between border-t border-garis pt-2 text-label text-tinta-2">
          Tiap orang bayar menunya sendiri?
          <Button kind="polos" size="sedang" className="-mx-4 text-tinta" onClick={onPayPerMenu}>
            Pakai Bayar per menu
          </Button>
        </p>
      )}
    </FormSheet>
  );
}
