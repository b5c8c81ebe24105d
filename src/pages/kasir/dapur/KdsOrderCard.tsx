import { BellRing, Check, Clock, NotebookPen, TriangleAlert } from 'lucide-react';
import { memo } from 'react';
import { Button } from '@/components/ui/Button';
import { StateTag } from '@/components/ui/StateTag';
import { formatAgeShort, type BoardCard, type BoardItem } from '@/lib/kitchen/kitchen-board';
import { formatQtyTimesSign } from '@/lib/money/quantity';
import { formatClock, parseStoredTime } from '@/lib/time';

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
  const rejects = canReject && ['open', 'ready', 'paid'].includes(card.order_status);
  return (
    <article
      aria-label={`${placeOf(card)}, #${card.local_order_number}`}
      className={`overflow-hidden rounded-kartu bg-kertas [contain-intrinsic-size:auto_320px] [content-visibility:auto] ${isOldest ? 'outline-4 outline-tinta' : ''} ${isDone ? 'opacity-50' : ''}`}
    >
      <CardHead {...props} />
      <ul>
        {card.items.map((item) => (
          <li
            key={item.id}
            className={`flex flex-wrap items-start gap-3 px-4 py-3 not-first:border-t not-first:border-garis ${item.selesai && !isDone ? 'opacity-50' : ''}`}
          >
            <span className="text-uang font-tebal">{formatQtyTimesSign(item.qty, item.satuan)}</span>
            <KdsItemText item={item} />
            {item.selesai ? (
              <span className="grid h-16 place-items-center">
                <StateTag state="baik">Selesai</StateTag>
              </span>
            ) : (
              <span className="ml-auto flex items-center gap-2">
                {rejects && (
                  <Button kind="polos" size="sedang" onClick={() => onReject(card, item)}>
                    Tolak
                  </Button>
                )}
                <Button
                  className="size-16 px-0!"
                  aria-label={`${one}: ${item.name}`}
                  title={one}
                  onClick={() => onMarkItem(item)}
                >
                  <Sign className="size-8" strokeWidth={2.5} aria-hidden />
                </Button>
              </span>
            )}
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
    <header className={`flex items-start justify-between gap-3 px-4 py-3 ${look}`}>
      <div className="min-w-0">
        <h2 className="text-layar font-tebal wrap-anywhere">{placeOf(card)}</h2>
        <p className="flex flex-wrap items-center gap-2 text-label font-tegas">
          #{card.local_order_number}
          {card.tambahan && <StateTag state="pilih">Tambahan</StateTag>}
          {card.order_status === 'paid' && <StateTag state="baik">Lunas</StateTag>}
        </p>
      </div>
      <div className="shrink-0 text-right">
        <p className="flex items-center justify-end gap-1.5 text-uang font-tebal">
          <Sign
            className={`size-7 ${isLate ? 'motion-safe:animate-pulse' : ''}`}
            strokeWidth={2.5}
            aria-hidden
          />
          {formatAgeShort(minutes)}
        </p>
        <p className="text-label font-tegas">
          {isOldest && <b className="font-tebal">Paling lama · </b>}
          {formatClock(parseStoredTime(card.created_at))}
        </p>
      </div>
    </header>
  );
}

function KdsItemText({ item: { name, komponen, modifiers, notes } }: { item: BoardItem }) {
  return (
    <div className="min-w-0 flex-[1_1_8rem] pt-1">
      <p className="text-layar font-tebal wrap-anywhere">{name}</p>
      {komponen && <p className="text-isi">↳ {komponen}</p>}
      {modifiers && <p className="text-judul">{modifiers.replaceAll(',', ', ')}</p>}
      {notes && (
        <p className="flex gap-2 text-judul font-tebal text-awas">
          <NotebookPen className="mt-0.5 size-5.5 shrink-0" aria-hidden />
          <span className="min-w-0 wrap-anywhere">{notes}</span>
        </p>
      )}
    </div>
  );
}

function placeOf({ arena_meja, order_type, table_number }: BoardCard): string {
  if (arena_meja) return arena_meja;
  if (order_type === 'dine_in') return `Meja ${table_number ?? '—'}`;
  return order_type === 'takeaway' ? 'Bawa Pulang' : 'Delivery';
}
