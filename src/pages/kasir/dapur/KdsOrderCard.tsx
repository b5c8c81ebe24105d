import { useQuery } from '@tanstack/react-query';
import { BellRing, Check, Clock, NotebookPen, TriangleAlert } from 'lucide-react';
import { memo, type ComponentProps } from 'react';
import { Button } from '@/components/ui/Button';
import { StateTag } from '@/components/ui/StateTag';
import { formatAgeShort, type BoardCard, type BoardItem } from '@/lib/kitchen/kitchen-board';
import { formatQtyTimesSign } from '@/lib/money/quantity';
import { OPEN_STATUSES } from '@/lib/order/order-values';
import { formatClock } from '@/lib/time';
import { droppedDishQuery, type DroppedDish } from '@/services/bills/dropped-dish';

export type KdsTab = 'antrean' | 'siap';

const MARKS = {
  antrean: { Sign: Check, all: 'Siap', one: 'Tandai barang siap' },
  siap: { Sign: BellRing, all: 'Sudah Diantar', one: 'Tandai barang sudah diantar' },
};

interface KdsOrderCardProps {
  card: BoardCard;
  tab: KdsTab;
  minutes: number;
  isOldest: boolean;
  /** It holds one dish of its order, whose own button is enough. */
  isSingle: boolean;
  /** Only where the screen stands at the counter. */
  canReject: boolean;
  onMarkItem: (item: BoardItem) => void;
  onMarkCard: (card: BoardCard) => void;
  onReject: (card: BoardCard, item: BoardItem) => void;
}

/** What one table ordered at one time. A hundred of them may be shown: only what changes is drawn anew. */
export const KdsOrderCard = memo(function KdsOrderCard(props: KdsOrderCardProps) {
  const { card, tab, isOldest, isSingle, canReject, onMarkItem, onMarkCard, onReject } = props;
  const isDone = card.items.every(({ selesai }) => selesai);
  const { Sign, all, one } = MARKS[tab];
  const rejects = canReject && tab === 'antrean' && [...OPEN_STATUSES, 'paid'].includes(card.order_status);
  return (
    <article
      aria-label={`${placeOf(card)}, #${card.local_order_number}`}
      className={`overflow-hidden rounded-kartu bg-kertas ${isOldest ? 'outline-8 outline-tinta' : ''} ${isDone ? 'opacity-50' : ''}`}
    >
      <CardHead {...props} />
      <ul>
        {card.items.map((item) => (
          <li
            key={item.id}
            className={`flex items-start gap-3 px-4 py-3 not-first:border-t not-first:border-garis ${item.selesai && !isDone ? 'opacity-50' : ''}`}
          >
            <div className="shrink-0">
              <span className="block text-uang font-tebal">{formatQtyTimesSign(item.qty, item.satuan)}</span>
              {/* Far from the sign that is touched all evening, and where it takes no width from the name. */}
              {rejects && !item.selesai && (
                <Button
                  kind="polos"
                  size="sedang"
                  className="-mb-3 -ml-1.5 min-w-12 px-1!"
                  aria-label={`Tolak ${item.name}`}
                  onClick={() => onReject(card, item)}
                >
                  Tolak
                </Button>
              )}
            </div>
            <div className="flow-root min-w-0 flex-1">
              {/* The text flows around the button, and has the whole width below it. */}
              <span className="float-right ml-2 flex h-16 items-center">
                {item.selesai ? (
                  <EndedTag lineId={item.id} />
                ) : (
                  <Button
                    className="h-16 w-14 px-0!"
                    aria-label={`${one}: ${item.name}`}
                    title={one}
                    onClick={() => onMarkItem(item)}
                  >
                    <Sign className="size-8" strokeWidth={2.5} aria-hidden />
                  </Button>
                )}
              </span>
              <KdsItemText item={item} />
            </div>
          </li>
        ))}
      </ul>
      {!isSingle && (
        <div className="px-4 pb-4">
          <Button
            kind={isOldest ? 'aksi' : 'garis'}
            className="w-full"
            disabled={isDone}
            icon={<Sign className="size-5.5" aria-hidden />}
            onClick={() => onMarkCard(card)}
          >
            {all}
          </Button>
        </div>
      )}
    </article>
  );
});

const DROPPED = {
  ditolak: { state: 'bahaya', children: 'Ditolak' },
  dibatalkan: { state: 'bahaya', children: 'Dibatalkan' },
  dipindah: { state: 'info', children: 'Dipindah' },
} satisfies Record<DroppedDish, ComponentProps<typeof StateTag>>;

/** A runner looks for what is done, and for nothing else. */
function EndedTag({ lineId }: { lineId: string }) {
  const { data: dropped } = useQuery(droppedDishQuery(lineId));
  if (dropped === undefined) return null;
  return dropped ? <StateTag large {...DROPPED[dropped]} /> : <StateTag state="baik">Selesai</StateTag>;
}

/** Colour, sign and word tell from afar who has waited too long. */
function CardHead({ card, minutes, isOldest }: KdsOrderCardProps) {
  const isLate = minutes >= 20;
  const look = isLate
    ? 'bg-bahaya text-pada-bahaya'
    : minutes >= 10
      ? 'bg-awas-muda text-awas'
      : 'bg-baik-muda text-baik';
  const Sign = isLate ? TriangleAlert : Clock;
  return (
    <header className={`px-4 py-3 ${look}`}>
      <div className="flex flex-wrap items-start justify-end gap-x-3 text-uang font-tebal">
        <h2 className="max-w-full min-w-min flex-1 wrap-break-word">{placeOf(card)}</h2>
        <p className="flex shrink-0 items-center gap-1.5">
          {/* It stands still: what moves all evening takes the tablet's battery, and nobody looks any more. */}
          <Sign className="size-7" strokeWidth={2.5} aria-hidden />
          {formatAgeShort(minutes)}
        </p>
      </div>
      <div className="flex flex-wrap items-center justify-between gap-x-3 text-label font-tegas">
        <p className="flex flex-wrap items-center gap-2">
          #{card.local_order_number}
          {card.tambahan && <StateTag state="pilih">Tambahan</StateTag>}
          {card.order_status === 'paid' && <StateTag state="baik">Lunas</StateTag>}
        </p>
        <p className="ml-auto">
          {/* It takes no height: the card keeps its size when it becomes the oldest. */}
          {isOldest && <b className="-my-1 mr-2 inline-block text-judul/none font-tebal">Paling lama</b>}
          {formatClock(card.created_at)}
        </p>
      </div>
    </header>
  );
}

function KdsItemText({ item: { name, komponen, modifiers, notes } }: { item: BoardItem }) {
  const detail = 'text-judul tegak:text-layar';
  return (
    <>
      {/* Where a word doesn't fit beside the button, the name stands below it. */}
      <p className="flow-root max-w-full min-w-min text-layar font-tebal wrap-break-word tegak:text-uang">
        {name}
      </p>
      {komponen?.split('\n').map((dish) => (
        <p key={dish} className={`pl-6 -indent-6 font-tegas ${detail}`}>
          ↳ {dish}
        </p>
      ))}
      {modifiers && <p className={detail}>{modifiers.replaceAll(',', ', ')}</p>}
      {notes && (
        <p className={`pl-7.5 -indent-7.5 font-tebal wrap-break-word text-awas ${detail}`}>
          <NotebookPen className="mr-2 inline size-5.5 align-[-3px]" aria-hidden />
          {notes}
        </p>
      )}
    </>
  );
}

function placeOf({ arena_meja, order_type, table_number }: BoardCard): string {
  if (arena_meja) return arena_meja;
  if (order_type === 'dine_in') return `Meja ${table_number ?? '—'}`;
  return order_type === 'takeaway' ? 'Bawa Pulang' : 'Delivery';
}
