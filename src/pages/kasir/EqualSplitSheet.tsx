/*
 * Lets the cashier choose how many people share a bill evenly and see each share before
 * confirming. The shares are worked out anew from the total whenever the number changes, and only
 * that number goes to the parent.
 */
import { useState } from 'react';
import { Amount } from '@/components/ui/Amount';
import { BottomSheet } from '@/components/ui/BottomSheet';
import { Button } from '@/components/ui/Button';
import { Stepper } from '@/components/ui/Stepper';
import { EQUAL_SPLIT_MAX, EQUAL_SPLIT_MIN, splitEvenly } from '@/lib/split-payment';

export function EqualSplitSheet({
  total,
  onCancel,
  onConfirm,
}: {
  total: number;
  onCancel: () => void;
  onConfirm: (people: number) => void;
}) {
  // Starts at the lowest allowed number, so even confirming at once passes a valid split. The
  // stepper is given the same two bounds.
  const [people, setPeople] = useState(EQUAL_SPLIT_MIN);
  return (
    <BottomSheet
      judul="Bagi rata"
      kiri={{ label: 'Batal', onTekan: onCancel }}
      onTutup={onCancel}
      kaki={
        <Button kind="aksi" className="w-full" onClick={() => onConfirm(people)}>
          Lanjut bayar {people} orang
        </Button>
      }
    >
      <p className="pb-4 text-tinta-2">
        Tagihan dibagi sama rata. Tiap orang membayar bagiannya sendiri dengan cara bayarnya.
      </p>
      <Stepper
        label="orang"
        tall
        value={people}
        min={EQUAL_SPLIT_MIN}
        max={EQUAL_SPLIT_MAX}
        onChange={setPeople}
      />
      <ol className="pt-4">
        {splitEvenly(total, people).map((share, index) => (
          <li key={index} className="flex justify-between border-t border-garis py-2">
            Bagian {index + 1} dari {people}
            <Amount value={share} />
          </li>
        ))}
      </ol>
    </BottomSheet>
  );
}
