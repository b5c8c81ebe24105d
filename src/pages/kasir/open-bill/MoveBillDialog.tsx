import { useState } from 'react';
import { FormSheet } from '@/components/ui/FormSheet';
import { SegmentedChoice } from '@/components/ui/SegmentedChoice';
import type { OpenBillCard } from '@/lib/order/open-bill';
import { useGameMove } from './use-game-move';
import { useTableMove } from './use-table-move';

type Place = 'makan' | 'arena';

/** Another table for the guests of a bill: where they eat, where they play, or both. */
export function MoveBillDialog({
  card,
  orderId,
  onClose,
}: {
  card: OpenBillCard;
  /** What they have at a dining table. */
  orderId: string | null;
  onClose: () => void;
}) {
  const { arenaSesiId } = card;
  const [place, setPlace] = useState<Place>(orderId ? 'makan' : 'arena');
  const table = useTableMove({ card, orderId, onDone: onClose });
  const game = useGameMove({ sessionId: arenaSesiId, isShown: place === 'arena', onDone: onClose });
  const { content, ...sheet } = place === 'arena' ? game : table;
  return (
    <FormSheet
      isChoice
      title="Pindah Meja"
      saveLabel="Pindahkan"
      busyLabel="Memindahkan..."
      {...sheet}
      onClose={onClose}
    >
      {orderId && arenaSesiId && (
        <div className="pb-3">
          <SegmentedChoice
            label="Yang dipindah"
            value={place}
            onChange={setPlace}
            options={[
              { id: 'makan', label: 'Meja makan' },
              { id: 'arena', label: 'Meja Arena' },
            ]}
          />
        </div>
      )}
      {content}
    </FormSheet>
  );
}
